import { HTML, markupType, SVG } from './parseMarkup'

/**
 * Books are foreign input, shown in frames of the reader's own origin: nothing in a section document
 * may run. Elements are emptied and attributes dropped, but no element is ever removed, because
 * stored positions count them.
 * @returns whether there was anything to take away
 */
function makeHarmless(doc: Document): boolean {
  const instructions = [...doc.childNodes].filter(
    (node) => node.nodeType === Node.PROCESSING_INSTRUCTION_NODE && !isPlainStyleSheet(node),
  )
  for (const instruction of instructions) instruction.remove()
  return disarm(doc, isHtmlDocument(doc)) || instructions.length > 0
}

/** The markup to show a section document from: harmless, and read back as the same tree. */
export function harmlessMarkup(doc: Document): string {
  makeHarmless(doc)
  if (!isHtmlDocument(doc)) return new XMLSerializer().serializeToString(doc)
  let markup = writeHtml(doc)
  if (!doc.querySelector('svg, math')) return markup
  // In drawings and formulas the parser may take for elements what it took for text before.
  for (let reading = 0; reading < MOST_READINGS; reading++) {
    const again = new DOMParser().parseFromString(markup, HTML)
    if (!makeHarmless(again)) return markup
    markup = writeHtml(again)
  }
  throw new Error('A chapter changes its meaning whenever it is read')
}

const MOST_READINGS = 5

/** Named elements hide the members of their form or document: `<input name="attributes">`. */
function member<Owner extends object, Name extends keyof Owner>(
  prototype: Owner,
  owner: Owner,
  name: Name,
): Owner[Name] {
  return Reflect.get(prototype, name, owner)
}

function isHtmlDocument(doc: Document): boolean {
  return member(Document.prototype, doc, 'contentType') === HTML
}

function writeHtml(doc: Document): string {
  for (const block of doc.querySelectorAll('pre, textarea, listing')) {
    // The parser drops one line feed at the start of these, which would shift every offset in them.
    if (block.firstChild?.nodeValue?.startsWith('\n')) block.prepend('\n')
  }
  const docType = member(Document.prototype, doc, 'doctype')
  const root = member(Document.prototype, doc, 'documentElement')
  return (docType ? new XMLSerializer().serializeToString(docType) : '') + (root?.outerHTML ?? '')
}

/** Text for an object URL. The leading mark outweighs any other encoding the text itself names. */
export function textBlob(text: string, type: string): Blob {
  return new Blob(['\uFEFF', text], { type })
}

/** @returns whether there was anything to take away */
function disarm(root: ParentNode, isHtml: boolean): boolean {
  let found = false
  for (const element of root.querySelectorAll('*')) {
    const name = member(Element.prototype, element, 'localName').toLowerCase()
    for (const attribute of [...member(Element.prototype, element, 'attributes')]) {
      if (!isArmed(name, attribute)) continue
      Element.prototype.removeAttributeNode.call(element, attribute)
      found = true
    }
    if (NAMED_ON_DOCUMENT.has(name)) found = unhideDocumentMembers(element, name) || found
    // A noscript is parsed as elements here but as text in a frame, where a quoted end tag would set
    // the rest free.
    if ((name === 'script' || (name === 'noscript' && isHtml)) && element.hasChildNodes()) {
      element.replaceChildren()
      found = true
    }
    // A frame may turn a template into a live shadow tree.
    if (element instanceof HTMLTemplateElement) {
      // A closed one would hide its links from the view, which cancels their clicks.
      if (element.hasAttribute('shadowrootmode')) element.setAttribute('shadowrootmode', 'open')
      found = disarm(element.content, isHtml) || found
    }
  }
  return found
}

const NAMED_ON_DOCUMENT = new Set(['img', 'form', 'iframe', 'embed', 'object'])

/**
 * `<img name="addEventListener">` would hide that member of the shown document, and the view could not
 * guard its links. An id does the same on an object, and on a picture that has any name.
 * @returns whether there was anything to take away
 */
function unhideDocumentMembers(element: Element, tag: string): boolean {
  const { getAttribute, removeAttribute } = Element.prototype
  const hides = (attribute: string) =>
    (getAttribute.call(element, attribute) ?? '') in Document.prototype
  const isIdExposed = tag === 'img' && element.hasAttribute('name')
  const dropsName = hides('name') || (isIdExposed && hides('id'))
  const dropsId = tag === 'object' && hides('id')
  if (dropsName) removeAttribute.call(element, 'name')
  if (dropsId) removeAttribute.call(element, 'id')
  return dropsName || dropsId
}

/** Older web views copy the elements that `use` names into the chapter, event attributes and all. */
const LIVE_DRAWINGS = new Set(['iframe', 'frame', 'object', 'embed', 'use'])
const FRAMES = new Set(['iframe', 'frame', 'embed'])
const URL_ATTRIBUTES = new Set(
  'href src action formaction data poster to from by values'.split(' '),
)

function isArmed(element: string, { localName, value }: Attr): boolean {
  const name = localName.toLowerCase()
  if (name.startsWith('on') || name === 'srcdoc') return true
  if (element === 'script') return name === 'src' || name === 'href'
  if (element === 'meta') return name === 'http-equiv' && value.trim().toLowerCase() === 'refresh'
  // A frame may show files of the book only: any other URL can be the app's own.
  if (FRAMES.has(element) && name === 'src' && !/^(blob|data):/i.test(value)) return true
  // Relative URLs lead nowhere from an object URL, unless a base turns them into web URLs.
  if (element === 'base' && name === 'href') return true
  if (!URL_ATTRIBUTES.has(name) || !value.includes(':')) return false
  const urls = name === 'values' ? value.split(';') : [value]
  return urls.some((url) => runsCode(url, LIVE_DRAWINGS.has(element)))
}

/** Leaves the parsing to the browser, which overlooks blanks and line ends in a scheme. */
function runsCode(text: string, isLive: boolean): boolean {
  let url: URL
  try {
    url = new URL(text)
  } catch {
    return false
  }
  if (url.protocol === 'data:') {
    const type = markupType(url.pathname.split(/[;,]/, 1)[0]!.trim().toLowerCase())
    // A drawing can run nothing as a picture, but everything in a frame.
    return type !== undefined && (isLive || type !== SVG)
  }
  if (isLive && /^https?:$/.test(url.protocol)) return true
  return url.protocol === 'javascript:' || url.protocol === 'vbscript:'
}

/** Style sheets of the transforming kind can write scripts into the finished document. */
function isPlainStyleSheet(instruction: Node): boolean {
  if (instruction.nodeName !== 'xml-stylesheet') return true
  const attributes = new DOMParser().parseFromString(
    `<x ${instruction.nodeValue}/>`,
    'application/xml',
  ).documentElement
  return (
    attributes.localName === 'x' && /^(text\/css)?$/i.test(attributes.getAttribute('type') ?? '')
  )
}
