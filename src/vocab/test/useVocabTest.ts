import { useEffect, useState } from 'react'
import { sleep } from '../../utils/async'
import { PSEUDOWORD_SLOTS, TEST_ITEM_COUNT } from '../tiers/tierSampler'
import { type FinishedTest, finishTest } from './finishTest'
import { answerItem, loadTestKit, startRun, type TestKit, type TestRun } from './testRun'

export type VocabTestState =
  | { phase: 'loading'; error?: string }
  | { phase: 'loadingOut' | 'intro' | 'computing' }
  | ({ phase: 'introOut' | 'quiz' } & TestRun)
  | ({ phase: 'done' } & FinishedTest)

const MIN_LOADING_MS = 450
const FADE_MS = 320

/** One visit to the vocabulary test. Nothing of an unfinished test is stored. */
export function useVocabTest() {
  const [kit, setKit] = useState<TestKit>()
  const [state, setState] = useState<VocabTestState>({ phase: 'loading' })

  useEffect(() => {
    let isOpen = true
    Promise.all([loadWarmKit(), sleep(MIN_LOADING_MS)]).then(
      ([loaded]) => {
        if (!isOpen) return
        setKit(loaded)
        setState({ phase: 'loadingOut' })
      },
      (error) => {
        console.error('[vocabTest] The word lists could not be loaded:', error)
        setState({ phase: 'loading', error: '词频数据加载失败，请检查网络连接后重试。' })
      },
    )
    return () => {
      isOpen = false
    }
  }, [])

  useEffect(() => {
    const next = afterFade(state)
    if (!next) return
    const timer = setTimeout(() => setState(next), FADE_MS)
    return () => clearTimeout(timer)
  }, [state])

  async function answerQuestion(level: number): Promise<void> {
    if (!kit || state.phase !== 'quiz') return
    const run = answerItem(kit.engine, state, level)
    if (run.currentIndex < run.words.length) return setState({ phase: 'quiz', ...run })
    setState({ phase: 'computing' })
    const estimate = kit.engine.estimate(run.session)
    setState({ phase: 'done', ...(await finishTest(estimate, run.answers, kit.index, kit.table)) })
  }

  const run = 'words' in state ? state : undefined
  return {
    state,
    currentWord: run?.words[run.currentIndex] ?? null,
    progress: (run?.currentIndex ?? 0) / TEST_ITEM_COUNT,
    answeredCount: run?.answers.size ?? 0,
    itemCount: TEST_ITEM_COUNT,
    plannedPseudowords: PSEUDOWORD_SLOTS.size,
    startQuiz: () => kit && setState({ phase: 'introOut', ...startRun(kit.engine) }),
    answerQuestion,
    restart: () => kit && setState({ phase: 'quiz', ...startRun(kit.engine) }),
  }
}

/** The first pseudoword builds the letter model, which is better done behind the skeleton. */
async function loadWarmKit(): Promise<TestKit> {
  const kit = await loadTestKit()
  startRun(kit.engine)
  return kit
}

function afterFade(state: VocabTestState): VocabTestState | undefined {
  if (state.phase === 'loadingOut') return { phase: 'intro' }
  return state.phase === 'introOut' ? { ...state, phase: 'quiz' } : undefined
}
