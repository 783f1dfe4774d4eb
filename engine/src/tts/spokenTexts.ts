import { isText } from '../shared/nodeKinds'
import { ownTextFilter } from '../shared/text/ownText'

/** A text node to read aloud and the block it belongs to; no sentence spans two blocks. */
export interface SpokenText {
  node: Text
  block: Element
  /** A line break or the edge of a table cell parts it from the text before. */
  followsBreak: boolean
}

const BLOCK_TAGS = new Set(
  `article aside audio blockquote caption details dialog div dl dt dd figure footer form figcaption
  h1 h2 h3 h4 h5 h6 header hgroup hr li main math nav ol p pre section tr`.split(/\s+/),
)

/** The texts of a chapter that are read aloud. Links inside the book, such as note numbers, stay silent. */
export function spokenTextsOf(doc: Document): SpokenText[] {
  const body = doc.body as HTMLElement | null
  if (!body) return []
  const show = NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT
  const walker = doc.createTreeWalker(body, show, textsAndBreaks)
  const texts: SpokenText[] = []
  let followsBreak = false
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!isText(node)) {
      followsBreak = true
      continue
    }
    const link = node.parentElement?.closest('a')
    if (!node.length || (link && leadsIntoBook(link))) continue
    texts.push({ node, block: blockOf(node, body), followsBreak })
    followsBreak = false
  }
  return texts
}

function textsAndBreaks(node: Node): number {
  const verdict = ownTextFilter(node)
  const isBreak = verdict === NodeFilter.FILTER_SKIP && /^(?:br|td|th)$/i.test(node.nodeName)
  return isBreak ? NodeFilter.FILTER_ACCEPT : verdict
}

function blockOf(node: Text, body: Element): Element {
  for (
    let element = node.parentElement;
    element && element !== body;
    element = element.parentElement
  ) {
    if (BLOCK_TAGS.has(element.tagName.toLowerCase())) return element
  }
  return body
}

/** Kindle books write the links between their own pages with schemes of their own. */
function leadsIntoBook(link: Element): boolean {
  const href = link.getAttribute('href')?.trim()
  return !!href && (/^(?:filepos|kindle):/i.test(href) || !/^[a-z][a-z\d+.-]*:/i.test(href))
}
