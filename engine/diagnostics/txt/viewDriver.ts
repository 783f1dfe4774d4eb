/** Drives a book view without the page controller. Every wait on the engine is bounded. */
import { wait } from '../../src/paginator/animation'
import type { EngineBook } from '../../src/shared/book'
import type { RendererContent, RendererEvents, ViewLocation } from '../../src/shared/renderer'
import { View } from '../../src/view'
import { buildStream } from '../textStream'

export interface DrivenView {
  view: View
  relocations: ViewLocation[]
  loadEvents: number
}

/** Where a navigation ended, by the last relocation that it caused. */
export interface Arrival {
  index?: number
  cfi?: string
  timedOut: boolean
}

export const NAVIGATION_TIMEOUT_MS = 8000
const SETTLE_MS = 600
const CONTENT_TIMEOUT_MS = 20_000
const CONTENT_POLL_MS = 150

export async function openView(book: EngineBook): Promise<DrivenView> {
  const view = document.body.appendChild(new View())
  const driven: DrivenView = { view, relocations: [], loadEvents: 0 }
  view.addEventListener('relocate', (event) =>
    driven.relocations.push((event as CustomEvent).detail),
  )
  view.addEventListener('load', () => driven.loadEvents++)
  await view.open(book)
  // The paginator shows a chapter only after this answer, which the controller would give.
  view.renderer.addEventListener('prepare-view', (event) => {
    const { detail } = event as CustomEvent<RendererEvents['prepare-view']>
    detail.resolve()
  })
  return driven
}

/** Resolves to false when the navigation is still pending at the time-out. */
export function withTimeout(navigation: Promise<unknown>): Promise<boolean> {
  return Promise.race([navigation.then(() => true), wait(NAVIGATION_TIMEOUT_MS).then(() => false)])
}

export async function navigate(
  { relocations }: DrivenView,
  go: () => Promise<unknown>,
): Promise<Arrival> {
  relocations.length = 0
  const timedOut = !(await withTimeout(go()))
  await wait(SETTLE_MS)
  const last = relocations.at(-1)
  return { index: last?.section?.current, cfi: last?.cfi, timedOut }
}

/** The first shown chapter that has text; undefined when none comes. */
export async function waitForContent(view: View): Promise<RendererContent | undefined> {
  const deadline = performance.now() + CONTENT_TIMEOUT_MS
  while (performance.now() < deadline) {
    const content = view.renderer.getContents().find(({ doc }) => doc.body?.textContent.trim())
    if (content) return content
    await wait(CONTENT_POLL_MS)
  }
  return undefined
}

export function findWordRange(doc: Document, word: string): Range | undefined {
  const node = buildStream(doc.body).nodes.find(({ node }) => node.data.includes(word))?.node
  if (!node) return undefined
  const start = node.data.indexOf(word)
  const range = doc.createRange()
  range.setStart(node, start)
  range.setEnd(node, start + word.length)
  return range
}

export function countTextNodes(doc: Document | undefined): number {
  return doc ? buildStream(doc.body).nodes.length : 0
}

/** The range that a CFI names in a document, or a description of what came instead. */
export function resolveRange(view: View, cfi?: string, doc?: Document): Range | string {
  if (!cfi || !doc) return '(未测)'
  try {
    const anchor = view.resolveCFI(cfi)?.anchor
    const found = typeof anchor === 'function' ? anchor(doc) : anchor
    return isRange(found, doc) ? found : `非 Range: ${found}`
  } catch (error) {
    return `抛错: ${(error as Error).message}`
  }
}

/** A range made in the book's frame is no instance of this window's `Range`. */
export function isRange(value: unknown, doc?: Document): value is Range {
  if (typeof value !== 'object' || !value) return false
  const FrameRange = doc?.defaultView?.Range
  return FrameRange ? value instanceof FrameRange : 'startContainer' in value
}

export function startOffsetOf(range: Range | string): number | null {
  return isRange(range) ? range.startOffset : null
}

export function inSameContainer(a: Range | string, b: Range | string): boolean {
  return isRange(a) && isRange(b) && a.startContainer === b.startContainer
}

export function haveSameStart(a: Range | string, b: Range | string): boolean {
  return inSameContainer(a, b) && startOffsetOf(a) === startOffsetOf(b)
}
