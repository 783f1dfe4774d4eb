import { page } from './page'
import { CENTER_CLASS } from './readingStyles'

const TEXT_BLOCKS = 'p, div, li, blockquote, dd, font'

/** Curly quotation marks, but not the apostrophe inside a word. */
const QUOTES = /[“”‘]|’(?![a-z])/gi
/** What vertical text has in their place. */
const VERTICAL_QUOTES: Record<string, string> = { '“': '『', '”': '』', '‘': '「', '’': '」' }

/** Adapts the text of a chapter to how it is set; the text may be restored and adapted again. */
export function readingFeaturesDocHandler(doc: Document): void {
  const window = doc.defaultView
  if (!window || !doc.body) return
  // The style sheet indents paragraphs, which would push a centred line aside.
  if ((page.style.textIndent ?? 0) > 0) {
    for (const block of doc.body.querySelectorAll(TEXT_BLOCKS)) {
      if (window.getComputedStyle(block).textAlign === 'center') block.classList.add(CENTER_CLASS)
    }
  }
  if (window.getComputedStyle(doc.body).writingMode.startsWith('vertical')) turnQuotes(doc)
}

function turnQuotes(doc: Document): void {
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const turned = node.data.replace(QUOTES, (quote) => VERTICAL_QUOTES[quote]!)
    if (turned !== node.data) node.data = turned
  }
}
