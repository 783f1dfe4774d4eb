/*
 * Drives a lab session from the first question to the stored comparison. Starting and answering
 * both end in advance, which either draws the next question or closes the record with the results
 * of both estimators. The quiz and its record are copied at each step, while the sampler is shared
 * by all steps and changes in place, so a step should be answered once and in order.
 */
import { type CocaFrequencyTable, loadCocaFrequency } from '../vocab/cocaFrequency'
import { roundTo } from '../vocab/numbers'
import {
  buildTierIndex,
  createTierSession,
  estimateTierSize,
  generatePseudowords,
  loadVocabTestExamTags,
  nextTierWord,
  PSEUDOWORD_SLOTS,
  recordTierAnswer,
  TEST_ITEM_COUNT,
  TIER_DISPLAY_NAMES,
  type TierIndex,
  type TierSession,
  tierSizeInterval,
} from '../vocab/vocabTierEstimator'
import { ANSWER_LABELS, type LabAnswer, type LabQuestion, type LabRecord } from './labRecord'
import { estimateRobustBoundary } from './robustBoundary'

export interface LabData {
  table: CocaFrequencyTable
  index: TierIndex
}

export interface LabQuiz {
  data: LabData
  /** Changes in place with every word drawn and every answer. */
  sampler: TierSession
  record: LabRecord
}

/** Where a session stands: at a question, or at its end with the result in the record. */
export type LabStep =
  { view: 'quiz'; quiz: LabQuiz; question: LabQuestion } | { view: 'result'; record: LabRecord }

const PHASE1_WORDS = 16

export async function loadLabData(): Promise<LabData> {
  // The two loads don't depend on each other and run side by side; the index needs both.
  const [table, examTags] = await Promise.all([loadCocaFrequency(), loadVocabTestExamTags()])
  return { table, index: await buildTierIndex(table, examTags) }
}

export function startLabQuiz(data: LabData): LabStep {
  const record = { startedAt: Date.now(), items: [], result: null }
  return advance({ data, sampler: createTierSession(data.index), record })
}

export function answerLabQuizItem(
  quiz: LabQuiz,
  question: LabQuestion,
  answer: LabAnswer,
): LabStep {
  // Recorded before advance draws the next word, so that the draw can take this answer into
  // account. Pseudowords stay out of the sampler and are kept in the record's items alone.
  if (!question.isPseudo) recordTierAnswer(quiz.sampler, question.word, answer)
  const items = [...quiz.record.items, { ...question, answer, answerLabel: ANSWER_LABELS[answer] }]
  return advance({ ...quiz, record: { ...quiz.record, items } })
}

function advance(quiz: LabQuiz): LabStep {
  const question = nextLabQuizItem(quiz)
  // A session that runs out of words early is finished in the same way, with the answers it has.
  return question ? { view: 'quiz', quiz, question } : { view: 'result', record: finish(quiz) }
}

/** Undefined at the end of the session, which comes early when no word can be had. */
function nextLabQuizItem({ data, sampler, record }: LabQuiz): LabQuestion | undefined {
  // The number of answers so far is the zero-based place of the next question, pseudowords
  // included.
  const index = record.items.length
  if (index >= TEST_ITEM_COUNT) return undefined
  if (PSEUDOWORD_SLOTS.has(index)) {
    const [word] = generatePseudowords(data.table, 1)
    if (!word) return undefined
    const unranked = { tier: null, tierName: 'pseudo', cocaRank: null, tierPos: null }
    return { index, word, isPseudo: true, ...unranked, phase: 'pseudo' }
  }
  const item = nextTierWord(sampler, data.index)
  if (!item) return undefined
  // The phase is read after the draw: with 16 real words in the sampler the question is still
  // "phase1", with 17 it is "phase2".
  return {
    index,
    word: item.word,
    isPseudo: false,
    tier: item.tier,
    tierName: TIER_DISPLAY_NAMES[item.tier]!,
    cocaRank: data.index.byWord.get(item.word)!.cocaRank,
    tierPos: roundTo(item.pos, 4),
    phase: sampler.realWords.length <= PHASE1_WORDS ? 'phase1' : 'phase2',
  }
}

/**
 * The current model gets the sampler's answers, which hold real words only. The robust one gets
 * all items, since it also reports on the pseudowords.
 */
function finish({ data: { index }, sampler: { answers }, record }: LabQuiz): LabRecord {
  const answered = record.items.map(({ word, isPseudo, answer }) => ({
    word,
    isPseudoword: isPseudo,
    level: answer,
  }))
  return {
    ...record,
    result: {
      v: 2,
      current: estimateTierSize(index, answers),
      currentCI: tierSizeInterval(index, answers),
      robust: estimateRobustBoundary(index, answered),
    },
  }
}
