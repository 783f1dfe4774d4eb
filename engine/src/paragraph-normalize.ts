import { isBlank } from './shared/text/blankText'

/** Spaces that layout keeps at the start of a line, which is why books type them as an indent. */
const FAKE_INDENT_CHARS = '\\u00a0\\u1680\\u2000-\\u200a\\u202f\\u205f\\u3000'
const COLLAPSIBLE_PREFIX = '[ \\t\\r\\n\\f]*'
const LEADING_SPACES = new RegExp(`^(${COLLAPSIBLE_PREFIX})([${FAKE_INDENT_CHARS}]*)`)

const SKIP_ANCESTOR = 'blockquote, pre, code'
const LEAF_DIV_ALLOWED = new Set(['B', 'A', 'EM', 'I', 'STRONG', 'U', 'SPAN'])

/** Covers and title pages have too few blocks to show a convention. */
const MIN_BLOCKS = 6
/** Below this share the most frequent value is no convention of the document. */
const MODAL_SHARE = 0.6

/** How many blocks lost a typed indent and how many their side margins. */
export interface NormalizedParagraphs {
  indentChanged: number
  marginChanged: number
}

/**
 * Removes the indents and side margins that a chapter gives to nearly all of its paragraphs, since
 * they add to the reader's own settings. Whatever differs from the majority means something and
 * stays. The text keeps its length, so stored positions stay valid.
 */
export function normalizeParagraphSpacing(doc: Document | null | undefined): NormalizedParagraphs {
  const indentChanged = normalizeFakeIndent(doc)
  return { indentChanged, marginChanged: normalizeDominantMargins(doc) }
}

/** Must run before anything wraps or splits the text at the start of paragraphs. */
export function normalizeFakeIndent(doc: Document | null | undefined): number {
  const blocks = collectBlocks(doc).map((element) => {
    const segments = indentSegments(element)
    return { element, segments, count: segments.reduce((sum, { lead }) => sum + lead, 0) }
  })
  const count = modalOf(blocks.map((block) => block.count))
  if (!count) return 0
  const targets = blocks.filter(
    (block) => block.count === count && !isPlacedBySpaces(block.element),
  )
  for (const { segments } of targets) {
    for (const { node, start, lead } of segments) node.replaceData(start, lead, ' '.repeat(lead))
  }
  return targets.length
}

/** Reads computed styles, so the document must be displayed. */
export function normalizeDominantMargins(doc: Document | null | undefined): number {
  const view = doc?.defaultView
  if (!view) return 0
  const blocks = collectBlocks(doc).map((element) => {
    const { marginLeft, marginRight } = view.getComputedStyle(element)
    return { element, margins: `${pixels(marginLeft)}px|${pixels(marginRight)}px` }
  })
  const margins = modalOf(blocks.map((block) => block.margins))
  if (margins === undefined || margins === '0px|0px') return 0
  const targets = blocks.filter((block) => block.margins === margins)
  for (const { element } of targets) {
    element.style.setProperty('margin-left', '0px', 'important')
    element.style.setProperty('margin-right', '0px', 'important')
  }
  return targets.length
}

function collectBlocks(doc: Document | null | undefined): HTMLElement[] {
  const blocks = doc?.body?.querySelectorAll<HTMLElement>('p, li, dd, div') ?? []
  return [...blocks].filter(
    (block) =>
      (nameOf(block) !== 'DIV' ||
        [...block.children].every((child) => LEAF_DIV_ALLOWED.has(nameOf(child)))) &&
      !block.closest(SKIP_ANCESTOR) &&
      !isBlank(block.textContent),
  )
}

interface IndentSegment {
  node: Text
  start: number
  lead: number
}

/** The typed spaces before a block's first letter, which markup may spread over several nodes. */
function indentSegments(block: Element): IndentSegment[] {
  const segments: IndentSegment[] = []
  const walker = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const [spaces = '', prefix = '', run = ''] = LEADING_SPACES.exec(node.data) ?? []
    if (run) segments.push({ node, start: prefix.length, lead: run.length })
    if (spaces.length < node.length) break
  }
  return segments
}

/** Typed spaces also fake centred, right-aligned and preformatted lines, where they must stay. */
function isPlacedBySpaces(block: Element): boolean {
  const style = block.ownerDocument.defaultView?.getComputedStyle(block)
  if (!style) return false
  return (
    /^(-\w+-)?(center|right|end)/.test(style.textAlign) ||
    /^(pre|break-spaces)/.test(style.whiteSpace)
  )
}

/** The value that most blocks share, if that makes it the document's convention. */
function modalOf<T>(values: T[]): T | undefined {
  if (values.length < MIN_BLOCKS) return undefined
  const counts = new Map<T, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].find(([, count]) => count / values.length >= MODAL_SHARE)?.[0]
}

function pixels(length: string): number {
  return Number.parseFloat(length) || 0
}

function nameOf(element: Element): string {
  return element.localName.toUpperCase()
}
