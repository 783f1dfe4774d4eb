export const XHTML = 'application/xhtml+xml'
export const HTML = 'text/html'

export interface ParsedMarkup {
  doc: Document
  /** "text/html" when the text was no well-formed XHTML and had to be read leniently. */
  type: DOMParserSupportedType
}

/** Parses a section's text; XHTML that is not well-formed is read as HTML instead of as an error page. */
export function parseMarkup(text: string, type: DOMParserSupportedType = XHTML): ParsedMarkup {
  const doc = new DOMParser().parseFromString(text, type)
  const error = type === XHTML ? xhtmlError(doc) : undefined
  if (!error) return { doc, type }
  console.warn(error)
  return { doc: new DOMParser().parseFromString(text, HTML), type: HTML }
}

function xhtmlError(doc: Document): string | undefined {
  const report = doc.querySelector('parsererror')
  if (report) return report.textContent || 'Invalid XHTML'
  return doc.documentElement?.namespaceURI ? undefined : 'Invalid XHTML'
}
