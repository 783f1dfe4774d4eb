/*
 * Leads a visitor from the loading skeleton through intro and quiz to the stored result. The phase
 * comes from two sources: until the kit is there, the loading state hides the stage, and after
 * that the stage decides. The two phases that end in "Out" move on by a timer, the others by an
 * answer or a call from the page. A running test lives inside the stage itself, so leaving the
 * quiz phase also drops its run.
 */
import { useEffect, useState } from 'react'
import { useLoaded } from '../../ui/useLoaded'
import { sleep } from '../../utils/async'
import { PSEUDOWORD_SLOTS, TEST_ITEM_COUNT } from '../tiers/tierSampler'
import { useReadAnswers } from '../useReadAnswers'
import { type FinishedTest, finishTest } from './finishTest'
import { answerItem, loadTestKit, startRun, type TestKit, type TestRun } from './testRun'

type VocabTestState =
  | { phase: 'loading'; error?: string }
  | { phase: 'loadingOut' | 'intro' | 'computing' }
  | ({ phase: 'introOut' | 'quiz' } & TestRun)
  | ({ phase: 'done' } & FinishedTest)

const MIN_LOADING_MS = 450
const FADE_MS = 320

/**
 * Constants, because the fade effect depends on the identity of the state.
 */
const LOADING: VocabTestState = { phase: 'loading' }
const LOADING_FAILED: VocabTestState = {
  phase: 'loading',
  error: '词频数据加载失败，请检查网络连接后重试。',
}

/** One visit to the vocabulary test. Nothing of an unfinished test is stored. */
export function useVocabTest() {
  const { value: kit, failed } = useLoaded(loadWarmKit, 'vocabTest')
  const [stage, setStage] = useState<VocabTestState>({ phase: 'loadingOut' })
  const state = kit ? stage : failed ? LOADING_FAILED : LOADING

  useEffect(() => {
    const next = afterFade(state)
    if (!next) return
    const timer = setTimeout(() => setStage(next), FADE_MS)
    return () => clearTimeout(timer)
  }, [state])

  async function answerQuestion(level: number): Promise<void> {
    if (!kit || state.phase !== 'quiz') return
    const run = answerItem(kit.engine, state, level)
    if (run.currentIndex < run.words.length) return setStage({ phase: 'quiz', ...run })
    // Set before the estimate and the storing, so that the guard above turns down further answers
    // meanwhile.
    setStage({ phase: 'computing' })
    const estimate = kit.engine.estimate(run.session)
    setStage({ phase: 'done', ...(await finishTest(estimate, run.answers, kit.index, kit.table)) })
  }

  const run = 'words' in state ? state : undefined
  const currentWord = run?.words[run.currentIndex] ?? null
  return {
    state,
    currentWord,
    progress: (run?.currentIndex ?? 0) / TEST_ITEM_COUNT,
    answeredCount: run?.answers.size ?? 0,
    itemCount: TEST_ITEM_COUNT,
    plannedPseudowords: PSEUDOWORD_SLOTS.size,
    startQuiz: () => kit && setStage({ phase: 'introOut', ...startRun(kit.engine) }),
    answerQuestion: useReadAnswers(currentWord?.word, answerQuestion),
    restart: () => kit && setStage({ phase: 'quiz', ...startRun(kit.engine) }),
  }
}

/** The first pseudoword builds the letter model, which is better done behind the skeleton. */
async function loadWarmKit(): Promise<TestKit> {
  // Started before the load, so the two times overlap: a load of 200 ms waits 250 ms more, one of
  // 600 ms not at all.
  const shownLongEnough = sleep(MIN_LOADING_MS)
  const kit = await loadTestKit()
  // The six items drawn here reach the pseudoword at position 4. The run itself is thrown away; a
  // real one gets its own session.
  startRun(kit.engine)
  await shownLongEnough
  return kit
}

function afterFade(state: VocabTestState): VocabTestState | undefined {
  if (state.phase === 'loadingOut') return { phase: 'intro' }
  return state.phase === 'introOut' ? { ...state, phase: 'quiz' } : undefined
}
