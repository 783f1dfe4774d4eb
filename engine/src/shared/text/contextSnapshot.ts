import { textWithHiddenNoteMarks } from '../../footnotes/noteMarks'
import { clamp } from '../clamp'
import { isElement } from '../nodeKinds'
import { isBlank } from './blankText'
import { collapseSpace } from './collapseSpace'
import { lineBreaksIn, writeLineBreaks } from './lineBreaks'
import { isMarkSpan } from './markSpan'
import { withoutSoftHyphens } from './softHyphens'
import { resolveSelectionOffsets } from './textOffsets'
import { spanAround, type TextSpan } from './textSpan'

/** A sentence with its surrounding paragraphs; the offsets mark the sentence's own paragraph. */
export interface ContextSnapshot {
  snapshotText: string
  hlStart: number
  hlEnd: number
}

const SNAPSHOT_BLOCKS_BEFORE = 2
const SNAPSHOT_BLOCKS_AFTER = 2
const SNAPSHOT_MAX_CHARS = 3000
/** Matches the upper-case names of the elements that count as paragraphs. */
export const SNAPSHOT_BLOCK_RE = /^(?:P|DIV|LI|TD|TH|BLOCKQUOTE|H[1-6]|SECTION|ARTICLE|ASIDE|PRE)$/

const SEPARATOR = '\n\n'

/** The paragraph that holds a range, with its nearest neighbours. Stored with staged words. */
export function buildSnapshotFromRange(range: Range): ContextSnapshot | null {
  const doc = range.startContainer.ownerDocument
  const target = doc && snapshotBlockOf(range, doc)
  if (!target) return null
  const siblings = Array.from(target.parentElement?.children ?? []).filter(
    (element) => isBlock(element) && !isBlank(element.textContent),
  )
  const place = siblings.indexOf(target)
  const before = siblings.slice(Math.max(0, place - SNAPSHOT_BLOCKS_BEFORE), Math.max(0, place))
  const after = place < 0 ? [] : siblings.slice(place + 1, place + 1 + SNAPSHOT_BLOCKS_AFTER)
  const texts = [...before, target, ...after].map((block) => textOf(block))

  const hlStart = before.reduce((sum, _, i) => sum + texts[i]!.length + SEPARATOR.length, 0)
  const hlEnd = hlStart + texts[before.length]!.length
  const word = hlStart + textOf(target, resolveSelectionOffsets(target, range).selStart).length
  const snapshot = { snapshotText: texts.join(SEPARATOR), hlStart, hlEnd }
  const fits = hlEnd - hlStart <= SNAPSHOT_MAX_CHARS
  return cutSnapshot(
    snapshot,
    fits ? { start: hlStart, end: hlEnd } : { start: word, end: word },
    SNAPSHOT_MAX_CHARS,
  )
}

/** What lies around a place of a snapshot's text, when that is longer than wanted. */
export function cutSnapshot(
  { snapshotText, hlStart, hlEnd }: ContextSnapshot,
  place: TextSpan,
  maxLength: number,
): ContextSnapshot {
  const { start, end } = spanAround(snapshotText, place, maxLength)
  return {
    snapshotText: snapshotText.slice(start, end),
    hlStart: clamp(hlStart, start, end) - start,
    hlEnd: clamp(hlEnd, start, end) - start,
  }
}

/** The text of a paragraph as it is read, or its beginning. */
function textOf(block: Element, end?: number): string {
  const breaks = lineBreaksIn(block).filter(({ place }) => end === undefined || place <= end)
  return collapseSnapshotText(writeLineBreaks(textWithHiddenNoteMarks(block).slice(0, end), breaks))
}

/**
 * The paragraph around a range, or the one in which it starts when it spans several; text outside all
 * paragraphs has the element around it.
 */
export function snapshotBlockOf(range: Range, doc: Document): Element | null {
  return (
    blockAround(range.commonAncestorContainer, doc) ??
    blockAround(range.startContainer, doc) ??
    elementOf(range.startContainer)
  )
}

function blockAround(node: Node, doc: Document): Element | null {
  let element = elementOf(node)
  while (element && element !== doc.body && element !== doc.documentElement) {
    if (isBlock(element)) return element
    element = element.parentElement
  }
  return null
}

export function collapseSnapshotText(text: string | null | undefined): string {
  return collapseSpace(withoutSoftHyphens(text ?? ''))
}

function isBlock(element: Element): boolean {
  return SNAPSHOT_BLOCK_RE.test(element.tagName.toUpperCase())
}

/** Marks of single words come and go, so they are no context. */
function elementOf(node: Node): Element | null {
  let element = isElement(node) ? node : node.parentElement
  while (element && isMarkSpan(element)) element = element.parentElement
  return element
}
