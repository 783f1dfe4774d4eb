import type { BookFiles } from '../shared/files/zipLoader'
import { decodeCharacterReferences } from '../shared/markup/characterReferences'
import { escapeHtml } from '../shared/markup/escapeHtml'

export const NS = {
  container: 'urn:oasis:names:tc:opendocument:xmlns:container',
  package: 'http://www.idpf.org/2007/opf',
  ops: 'http://www.idpf.org/2007/ops',
  dublinCore: 'http://purl.org/dc/elements/1.1/',
  xhtml: 'http://www.w3.org/1999/xhtml',
  encryption: 'http://www.w3.org/2001/04/xmlenc#',
  ncx: 'http://www.daisy.org/z3986/2005/ncx/',
  xlink: 'http://www.w3.org/1999/xlink',
  smil: 'http://www.w3.org/ns/SMIL',
} as const

/** Nothing when the file is missing or empty; an error when it is too damaged to be read. */
export async function readXml(files: BookFiles, path: string): Promise<Document | undefined> {
  const text = await files.loadText(path)
  if (!text) return undefined
  const doc = new DOMParser().parseFromString(text, 'application/xml')
  const error = doc.querySelector('parsererror')
  if (!error) return doc
  const mended = new DOMParser().parseFromString(mendText(text), 'application/xml')
  const message = `XML parsing error: ${path}\n${error.textContent}`
  if (mended.querySelector('parsererror')) throw new Error(message)
  console.warn(message)
  return mended
}

const STRAY_AMPERSANDS =
  /<!\[CDATA\[[\s\S]*?(?:\]\]>|$)|&(?!(?:amp|lt|gt|quot|apos|#\d+|#x[\da-fA-F]+);)([a-zA-Z][a-zA-Z\d]*;)?/g

/**
 * Careless tools write titles and URLs with a bare "&" or with the character names of HTML, or
 * leave a blank line at the top. None of it changes the elements, which stored positions count.
 */
function mendText(text: string): string {
  const known = new Map<string, string>()
  return text.trimStart().replace(STRAY_AMPERSANDS, (found: string, name?: string) => {
    if (found.startsWith('<')) return found
    if (!name) return '&amp;'
    const character = known.get(name) ?? escapeHtml(decodeCharacterReferences(found))
    known.set(name, character)
    return character
  })
}

/** The same for a file that the book can do without: damage counts as absence. */
export async function readOptionalXml(
  files: BookFiles,
  path: string,
): Promise<Document | undefined> {
  try {
    return await readXml(files, path)
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

/** Look-ups by local name, in document order. */
interface ElementLookup {
  child(parent: Element | undefined, name: string): Element | undefined
  children(parent: Element | undefined, name: string): Element[]
  descendants(parent: Element | Document, name: string): Element[]
}

/** Documents that never declare the namespace of their kind are read by the bare names. */
export function childGetter(doc: Document, namespace: string): ElementLookup {
  const root = doc.documentElement
  const isDeclared =
    root.lookupNamespaceURI(null) === namespace || root.lookupPrefix(namespace) !== null
  const matches = (name: string) => (element: Element) =>
    element.localName === name && (!isDeclared || element.namespaceURI === namespace)
  return {
    child: (parent, name) => [...(parent?.children ?? [])].find(matches(name)),
    children: (parent, name) => [...(parent?.children ?? [])].filter(matches(name)),
    descendants: (parent, name) =>
      [...parent.getElementsByTagNameNS('*', name)].filter(matches(name)),
  }
}

/** The text of an element on one line; unlike other blanks, no-break spaces stay. */
export function elementText(element: Element | undefined): string {
  return (element?.textContent ?? '').replace(/[\t\n\f\r ]+/g, ' ').replace(/^ | $/g, '')
}

export function words(text: string | null | undefined): string[] | undefined {
  return text?.split(/\s+/).filter(Boolean)
}
