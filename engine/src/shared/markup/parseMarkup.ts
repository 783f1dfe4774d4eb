export const XHTML = 'application/xhtml+xml'
export const HTML = 'text/html'
export const SVG = 'image/svg+xml'

interface ParsedMarkup {
  doc: Document
  /** "text/html" when the text was no well-formed XHTML and had to be read leniently. */
  type: DOMParserSupportedType
}

/** How a file of a media type is parsed; nothing for one that is no markup. */
export function markupType(mediaType: string): DOMParserSupportedType | undefined {
  if (mediaType === XHTML || mediaType === HTML || mediaType === SVG) return mediaType
  return /[/+]x[ms]l$/.test(mediaType) ? 'application/xml' : undefined
}

/** Parses a section's text; XHTML that is not well-formed is read as HTML instead of as an error page. */
export function parseMarkup(text: string, type: DOMParserSupportedType = XHTML): ParsedMarkup {
  if (type === HTML) return { doc: parseHtml(text), type }
  const doc = parseAsShown(text, type)
  const error = type === XHTML ? xhtmlError(doc) : undefined
  if (!error) return { doc, type }
  console.warn(error)
  return { doc: parseHtml(text), type: HTML }
}

/**
 * Converted books end their lines with "&#13;", which is gone once a chapter has been written out for
 * its frame. Places found in a copy that kept it would lie too far on in the shown text.
 */
export function parseAsShown(text: string, type: DOMParserSupportedType): Document {
  const doc = new DOMParser().parseFromString(text, type)
  if (!/&#(?:0*13|x0*d)\b/i.test(text)) return doc
  const walker = doc.createTreeWalker(doc, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    node.data = node.data.replace(/\r\n?/g, '\n')
  }
  return doc
}

/** In HTML these need an end tag: without it they take the rest of the chapter for their own text. */
const WITHOUT_END = /<(title|style|script|textarea|iframe|noembed|noframes|xmp)(\s[^<>]*)?\/>/gi

function parseHtml(text: string): Document {
  return parseAsShown(text.replace(WITHOUT_END, '<$1$2></$1>'), HTML)
}

function xhtmlError(doc: Document): string | undefined {
  const report = doc.querySelector('parsererror')
  if (report) return report.textContent || 'Invalid XHTML'
  return doc.documentElement?.namespaceURI ? undefined : 'Invalid XHTML'
}
