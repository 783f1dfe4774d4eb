import type { ReadingRules } from '../../protocol'
import { page } from '../page'
import { CENTER_CLASS } from './readingStyles'

const TEXT_BLOCKS = 'p, div, li, blockquote, dd, font'

/** Curly quotation marks, but not the apostrophe inside a word. */
const QUOTES = /[“”‘]|’(?![a-z])/gi
/** What vertical text has in their place. */
const VERTICAL_QUOTES: Record<string, string> = { '“': '『', '”': '』', '‘': '「', '’': '」' }

/** Keeps the length of the text, on which the places in it depend. */
type TextChange = (text: string) => string

let changeScript: TextChange | undefined

/** Texts that have been changed, as the book has them. */
const originals = new WeakMap<Text, string>()
const changedDocuments = new WeakSet<Document>()

/** Takes over the rules by which chapters are adapted from then on. */
export async function setReadingRules(rules: ReadingRules): Promise<void> {
  page.readingRules = { ...page.readingRules, ...rules }
  const { convertChineseMode: mode = 'none' } = page.readingRules
  if (mode === 'none') changeScript = undefined
  else {
    const { sify, tify } = await import('chinese-conv')
    changeScript = mode === 's2t' ? tify : sify
  }
}

/** Adapts the text of a chapter to how it is set, and may do so again after a change of the rules. */
export function readingFeaturesDocHandler(doc: Document): void {
  const window = doc.defaultView
  if (!window || !doc.body) return
  // The style sheet indents paragraphs, which would push a centred line aside.
  if ((page.style.textIndent ?? 0) > 0) {
    for (const block of doc.body.querySelectorAll(TEXT_BLOCKS)) {
      if (window.getComputedStyle(block).textAlign === 'center') block.classList.add(CENTER_CLASS)
    }
  }
  // Fixed pages stay as they were set.
  const isVertical =
    !page.view?.isFixedLayout &&
    window.getComputedStyle(doc.body).writingMode.startsWith('vertical')
  const changes = [changeScript, isVertical && turnQuotes].filter((change) => !!change)
  changeTexts(doc, changes)
}

function turnQuotes(text: string): string {
  return text.replace(QUOTES, (quote) => VERTICAL_QUOTES[quote]!)
}

/** Writes only what differs: highlights and other ranges lose their place in a text that is written. */
function changeTexts(doc: Document, changes: TextChange[]): void {
  if (!changes.length && !changedDocuments.has(doc)) return
  changedDocuments.add(doc)
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const original = originals.get(node) ?? node.data
    const text = changes.reduce((text, change) => change(text), original)
    if (text === node.data) continue
    originals.set(node, original)
    node.data = text
  }
}
