import { bumpDomRev } from './domRevision'
import { keepingPlaces } from './rewriteText'

/**
 * Longest time for which marks are written before the browser gets its turn. Laying out what they
 * have touched takes it several times as long.
 */
const SLICE_MS = 3

/** The same while a reader waits for a chapter that is not laid out meanwhile. */
const HURRIED_SLICE_MS = 30

/** Work on chapters that pauses wherever it yields. */
export type Steps = Generator<unknown, void>

const queue: Steps[] = []
let frame = 0
let isRunning = false
let isHurried = false

/**
 * Runs work on the text of chapters, a slice in each frame and the first one at once, so that a short
 * chapter is done on return. Only one piece of work runs at a time: two would replace each other's text.
 */
export function runInSlices(steps: Steps): void {
  queue.push(steps)
  if (!frame && !isRunning) run(SLICE_MS)
}

/** A reader waits for a chapter, or no longer does. */
export function hurry(isNeeded: boolean): void {
  isHurried = isNeeded
}

/** For whoever needs the text as it will stay. */
export function finishTextPasses(): void {
  if (!isRunning) run(Number.POSITIVE_INFINITY)
}

/** One pass over a chapter, given as steps that each tell how many texts they have replaced. */
export function* rewriteGradually(
  doc: Document,
  pass: Iterator<number, void>,
): Generator<unknown, number> {
  let replaced = 0
  let isDone = false
  const runSlice = () => {
    const end = performance.now() + SLICE_MS
    while (!isDone && performance.now() < end) {
      const { done, value } = pass.next()
      isDone = done === true
      replaced += value ?? 0
    }
  }
  try {
    while (!isDone) {
      keepingPlaces(doc, runSlice)
      yield
    }
  } finally {
    if (replaced) bumpDomRev(doc)
  }
  return replaced
}

function run(duration: number): void {
  cancelAnimationFrame(frame)
  frame = 0
  isRunning = true
  const end = performance.now() + duration
  while (queue[0] && performance.now() < end) if (isFinished(queue[0])) queue.shift()
  isRunning = false
  if (queue.length)
    frame = requestAnimationFrame(() => run(isHurried ? HURRIED_SLICE_MS : SLICE_MS))
}

function isFinished(steps: Steps): boolean {
  try {
    return steps.next().done === true
  } catch (error) {
    console.error('[Marks] a chapter stays as it is:', error)
    return true
  }
}
