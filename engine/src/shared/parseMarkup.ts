export const XHTML = 'application/xhtml+xml'
export const HTML = 'text/html'
export const SVG = 'image/svg+xml'

export interface ParsedMarkup {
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
  const doc = new DOMParser().parseFromString(text, type)
  const error = type === XHTML ? xhtmlError(doc) : undefined
  if (!error) return { doc, type }
  console.warn(error)
  return { doc: parseHtml(text), type: HTML }
}

/** In HTML these need an end tag: without it they take the rest of the chapter for their own text. */
const WITHOUT_END = /<(title|style|script|textarea|iframe|noembed|noframes|xmp)(\s[^<>]*)?\/>/gi

function parseHtml(text: string): Document {
  return new DOMParser().parseFromString(text.replace(WITHOUT_END, '<$1$2></$1>'), HTML)
}

function xhtmlError(doc: Document): string | undefined {
  const report = doc.querySelector('parsererror')
  if (report) return report.textContent || 'Invalid XHTML'
  return doc.documentElement?.namespaceURI ? undefined : 'Invalid XHTML'
}
