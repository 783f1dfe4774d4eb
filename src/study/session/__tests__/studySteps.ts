import { vi } from 'vitest'
import { createStudyEngine, type StudyEngine } from '../engine'

/** Lets the database finish whatever was asked of it; no clock runs meanwhile. */
export async function settled(isDone = () => true) {
  for (let turn = 0; turn < 60 || !isDone(); turn++) {
    if (turn > 10_000) throw new Error('The session never got there')
    // Some reads begin in a task of their own.
    vi.advanceTimersByTime(0)
    await new Promise((done) => setImmediate(done))
  }
}

/** Lets time pass, with somebody at the screen all the while. */
export async function pass(engine: StudyEngine, ms: number) {
  for (let left = ms; left > 0; left -= 10_000) {
    engine.noteActivity()
    vi.advanceTimersByTime(Math.min(left, 10_000))
    await settled()
  }
}

/** A session whose day has been read, and what leaves it. */
export async function openStudy(scope: string) {
  const engine = createStudyEngine(scope)
  const leave = engine.start()
  await settled(() => engine.getSession().phase === 'studying')
  return { engine, leave }
}

export const current = (engine: StudyEngine) => engine.getSession().currentCard?.id ?? null

export async function rate(engine: StudyEngine, ease: number) {
  await engine.evaluate(ease)
  await settled()
}
