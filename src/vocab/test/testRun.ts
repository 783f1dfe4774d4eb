import { type CocaFrequencyTable, loadCocaFrequency } from '../cocaFrequency'
import { clampLevel } from '../tiers/tierAnswers'
import { buildTierIndex, type TierIndex } from '../tiers/tierIndex'
import {
  createTierTestEngine,
  type TierTestEngine,
  type TierTestItem,
  type TierTestSession,
} from '../tiers/tierTestEngine'
import { loadRealWords, loadVocabTestExamTags } from '../tiers/wordLists'

export interface TestKit {
  table: CocaFrequencyTable
  index: TierIndex
  engine: TierTestEngine
}

/** One pass through the test. It is over when `words` has no item at `currentIndex`. */
export interface TestRun {
  session: TierTestSession
  /** Drawn so far. */
  words: TierTestItem[]
  currentIndex: number
  /** With those to pseudowords. */
  answers: ReadonlyMap<string, number>
}

const FIRST_ITEMS = 6

/** Few, so that later rounds are planned from as many answers as possible. */
const ITEMS_AHEAD = 3

/** Fails without the frequency table or the exam words; the test can do without the third list. */
export async function loadTestKit(): Promise<TestKit> {
  const [table, examTags, extraRealWords] = await Promise.all([
    loadCocaFrequency(),
    loadVocabTestExamTags(),
    loadRealWords().catch((error) => {
      console.warn('realwords.json 加载失败，伪词排除退化为 COCA-only', error)
      return new Set<string>()
    }),
  ])
  const index = await buildTierIndex(table, examTags)
  return { table, index, engine: createTierTestEngine(index, table, { extraRealWords }) }
}

export function startRun(engine: TierTestEngine): TestRun {
  const session = engine.createSession()
  const words = drawItems(engine, session, FIRST_ITEMS)
  return { session, words, currentIndex: 0, answers: new Map() }
}

/** Answers the current item and moves on; this advances the engine's session, so call it once. */
export function answerItem(engine: TierTestEngine, run: TestRun, level: number): TestRun {
  const { session, words, answers } = run
  const item = words[run.currentIndex]!
  const currentIndex = run.currentIndex + 1
  engine.recordAnswer(session, item, level)
  return {
    session,
    words: [...words, ...drawItems(engine, session, currentIndex + ITEMS_AHEAD - words.length)],
    currentIndex,
    answers: new Map(answers).set(item.word, clampLevel(level)),
  }
}

function drawItems(
  engine: TierTestEngine,
  session: TierTestSession,
  count: number,
): TierTestItem[] {
  const items: TierTestItem[] = []
  while (items.length < count) {
    const item = engine.nextItem(session)
    if (!item) break
    items.push(item)
  }
  return items
}
