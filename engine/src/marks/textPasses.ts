import { bumpDomRev } from './domRevision'
import { keepingPlaces } from './rewriteText'
import { touchRest } from './touchRest'

/**
 * Longest time for which marks are written before the browser gets its turn. Laying out what they
 * have touched takes it several times as long.
 */
const SLICE_MS = 3

/**
 * The same while the user waits for a chapter that is not laid out meanwhile, and where laying out
 * takes so long that small slices would keep a slow device busy for minutes.
 */
const LONG_SLICE_MS = 30
const SLOW_LAYOUT_MS = 100

/** Yielded by work that can only go on in another frame. */
export const NEXT_FRAME = Symbol('next frame')

/** Work on a chapter that pauses wherever it yields. */
type Steps = Iterator<unknown, unknown>

interface Work {
  doc: Document
  steps: Steps
}

/** In the order in which they came, since two works on a chapter would replace each other's text. */
const queue: Work[] = []
const urgent = new Set<Document>()
let frame = 0
let restTimer = 0
let isRunning = false
let pausedAt = 0

/**
 * Runs work on the text of a chapter, a slice in each frame and the first one at once, so that a short
 * chapter is done on return.
 */
export function runInSlices(doc: Document, steps: Steps): void {
  queue.push({ doc, steps })
  if (!frame && !isRunning) run()
}

/** Work on urgent chapters, for which the user waits, goes first. */
export function setPriority(doc: Document, isUrgent: boolean): void {
  if (isUrgent) urgent.add(doc)
  else urgent.delete(doc)
  // The work may be resting after the very tap that has led to the chapter.
  if (isUrgent && queue.length && !frame && !isRunning) run()
}

/** Finishes the work on a chapter at once, for callers that need its final text nodes. */
export function finishTextPasses(doc: Document): void {
  const next = () => queue.find((work) => work.doc === doc)
  for (let work = next(); work && !isRunning; work = next()) step(work)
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

function run(): void {
  clearTimeout(restTimer)
  const rest = urgent.size ? 0 : touchRest()
  if (rest) {
    restTimer = window.setTimeout(run, rest)
    frame = 0
    return
  }
  isRunning = true
  const start = performance.now()
  const isSlow = frame !== 0 && start - pausedAt > SLOW_LAYOUT_MS
  const end = start + (urgent.size || isSlow ? LONG_SLICE_MS : SLICE_MS)
  let result: unknown
  while (queue[0] && result !== NEXT_FRAME && performance.now() < end) {
    result = step(queue.find(({ doc }) => urgent.has(doc)) ?? queue[0])
  }
  isRunning = false
  pausedAt = performance.now()
  frame = queue.length ? requestAnimationFrame(run) : 0
}

function step(work: Work): unknown {
  try {
    const { done, value } = work.steps.next()
    if (!done) return value
  } catch (error) {
    console.error('[Marks] a chapter stays as it is:', error)
  }
  queue.splice(queue.indexOf(work), 1)
  return undefined
}
