/*
 * Reads the metadata of an EPUB package document into plain records. Tables of descriptors say
 * which elements to look for, whether one or many are wanted, and which refinements and attributes
 * go with them; a single recursive reader works through the tables. It collects the refinements of
 * an element first, then its attributes, and at last lets the field fill gaps from the older
 * attribute notation. Rendition and narration settings are picked out of the meta elements by
 * prefix instead. The book's identifier is looked up on its own, without the tables.
 */
import type { BookRendition, MediaOverlayInfo } from '../shared/book'
import { parseClock } from './clock'
import { childGetter, elementText, NS } from './xml'

/** An element's text together with what other elements and its attributes say about it. */
export interface Refined {
  value: string
  fileAs?: string | null
  /**
   * Refinements and attributes are stored under camel-case names, so "title-type" becomes
   * titleType.
   */
  [property: string]: unknown
}

export interface Person extends Refined {
  role: { value: string; scheme?: string | null }[]
}

/** Everything the package document says about the book, by its own names. */
export interface ParsedMetadata {
  /**
   * These names have to match what camelCase makes of the descriptor names, because getMetadata
   * casts its result without checking it.
   */
  title: Refined[]
  identifier: Refined[]
  language: string[]
  creator: Person[]
  contributor: Person[]
  publisher?: Refined
  description?: Refined
  rights?: Refined
  date?: string
  dctermsModified?: string
  subject: Refined[]
  source: string[]
  belongsToCollection: Refined[]
}

interface Descriptor {
  /**
   * Compared with the local name of a Dublin Core element, but with the "property" attribute of a
   * meta element.
   */
  name: string
  /** All matches instead of the first. */
  many?: boolean
  /** What other elements add by refining this one. */
  properties?: (string | Descriptor)[]
  attributes?: string[]
}

interface Field extends Descriptor {
  /** Fills in what EPUB 2 wrote into attributes. */
  complete?: (record: Refined, element: Element) => void
}

/**
 * Stored as dir and xmlLang, and null where the element doesn't have them.
 */
const LANGUAGE_ATTRIBUTES = ['dir', 'xml:lang']
const ALTERNATE_SCRIPT: Descriptor = {
  name: 'alternate-script',
  many: true,
  properties: ['file-as'],
  attributes: LANGUAGE_ATTRIBUTES,
}

/**
 * Finds attributes in the package namespace, which is how EPUB 2 wrote roles and sort names; gives
 * null when there is none.
 */
const packageAttribute = (element: Element, name: string) =>
  element.getAttributeNS(NS.package, name)

const PERSON: Omit<Field, 'name'> = {
  many: true,
  properties: [{ name: 'role', many: true, attributes: ['scheme'] }, 'file-as', ALTERNATE_SCRIPT],
  attributes: LANGUAGE_ATTRIBUTES,
  // What refining elements say comes first. The role list is there even when empty, as "role" is
  // read with many, so the attribute counts only if the list has no entry.
  complete(record, element) {
    const role = packageAttribute(element, 'role')
    if (role !== null && (record as Person).role.length === 0) record.role = [{ value: role }]
    record.fileAs ??= packageAttribute(element, 'file-as')
  },
}

const DUBLIN_CORE_FIELDS: Field[] = [
  {
    name: 'title',
    many: true,
    properties: ['title-type', 'display-seq', 'file-as', ALTERNATE_SCRIPT],
    attributes: LANGUAGE_ATTRIBUTES,
  },
  {
    name: 'identifier',
    many: true,
    properties: [{ name: 'identifier-type', attributes: ['scheme'] }],
    // The value is wrapped in an object to give it the shape that a refining identifier-type has.
    complete(record, element) {
      const scheme = packageAttribute(element, 'scheme')
      if (scheme !== null) record.identifierType ??= { value: scheme }
    },
  },
  { name: 'language', many: true },
  { name: 'creator', ...PERSON },
  { name: 'contributor', ...PERSON },
  {
    name: 'publisher',
    properties: ['file-as', ALTERNATE_SCRIPT],
    attributes: LANGUAGE_ATTRIBUTES,
  },
  { name: 'description', properties: [ALTERNATE_SCRIPT], attributes: LANGUAGE_ATTRIBUTES },
  { name: 'rights', properties: [ALTERNATE_SCRIPT], attributes: LANGUAGE_ATTRIBUTES },
  { name: 'date' },
  {
    name: 'subject',
    many: true,
    properties: ['term', 'authority', ALTERNATE_SCRIPT],
    attributes: LANGUAGE_ATTRIBUTES,
    complete(record, element) {
      record.term ??= packageAttribute(element, 'term')
      record.authority ??= packageAttribute(element, 'authority')
    },
  },
  { name: 'source', many: true },
]

/**
 * The copy added to the properties below shares this very array and so contains itself, which lets
 * collections nest to any depth. The reading ends where no further element refines the last one.
 */
const COLLECTION: Descriptor = {
  name: 'belongs-to-collection',
  many: true,
  properties: [
    'collection-type',
    'group-position',
    'dcterms:identifier',
    'file-as',
    ALTERNATE_SCRIPT,
  ],
  attributes: LANGUAGE_ATTRIBUTES,
}
// A collection can belong to another one, which is described the same way.
COLLECTION.properties?.push({ ...COLLECTION, many: false })

/**
 * Looked up among the meta elements by property, whereas the fields above are elements of their
 * own.
 */
const META_FIELDS: Field[] = [{ name: 'dcterms:modified' }, COLLECTION]

interface PackageMetadata {
  parsed: ParsedMetadata
  rendition: BookRendition & Record<string, string>
  media: MediaOverlayInfo
}

export function getMetadata(opf: Document): PackageMetadata {
  const { child, children } = childGetter(opf, NS.package)
  const metadata = child(opf.documentElement, 'metadata')
  const elements = [...(metadata?.children ?? [])]
  const metas = children(metadata, 'meta')
  const read = refinementReader(elements)
  // An element that refines another describes that one and not the book, so it must not show up as
  // a title or collection of its own.
  const isPrimary = (element: Element) => !element.hasAttribute('refines')
  const values: Record<string, unknown> = {}
  // Without a metadata element nothing matches: fields with many become empty lists, the others
  // undefined.
  for (const field of DUBLIN_CORE_FIELDS) {
    const sources = elements.filter(
      (element) =>
        isPrimary(element) &&
        element.namespaceURI === NS.dublinCore &&
        element.localName === field.name,
    )
    values[camelCase(field.name)] = read(sources, field)
  }
  for (const field of META_FIELDS) {
    const sources = metas.filter(
      (meta) => isPrimary(meta) && meta.getAttribute('property') === field.name,
    )
    values[camelCase(field.name)] = read(sources, field)
  }
  // When a rendition property occurs twice, the later one wins. "rendition:layout" ends up under
  // "layout".
  return {
    parsed: values as unknown as ParsedMetadata,
    rendition: Object.fromEntries(
      prefixed(metas, 'rendition:').map(({ name, text }) => [name, text]),
    ),
    media: readMedia(metas),
  }
}

/** The package's unique identifier; fonts may be scrambled with it. */
export function getIdentifier(opf: Document): string {
  // The package names its identifier by id. If that attribute is missing or leads nowhere, the
  // first Dublin Core identifier has to do.
  const id = opf.documentElement.getAttribute('unique-identifier')
  return elementText(
    (id ? opf.getElementById(id) : null) ??
      opf.getElementsByTagNameNS(NS.dublinCore, 'identifier')[0],
  )
}

/** Reads elements by their descriptor, with what the other elements of the metadata say about them. */
function refinementReader(elements: Element[]) {
  // The way to an element is kept because damaged books let elements refine each other in a circle.
  const readOne = (element: Element, descriptor: Field, way: Element[]): unknown => {
    const { properties, attributes, complete } = descriptor
    const value = elementText(element)
    // Fields with nothing to add are plain strings, such as language and date; all others become
    // records.
    if (!properties && !attributes) return value
    const record: Refined = { value }
    const id = element.getAttribute('id')
    for (const property of properties ?? []) {
      const refinement = typeof property === 'string' ? { name: property } : property
      // Only an element with an id can be refined: one with the id "t1" is described by those
      // whose refines is "#t1".
      const sources = elements.filter(
        (other) =>
          id &&
          !way.includes(other) &&
          other.getAttribute('refines') === `#${id}` &&
          other.getAttribute('property') === refinement.name,
      )
      record[camelCase(refinement.name)] = read(sources, refinement, [...way, element])
    }
    for (const name of attributes ?? []) record[camelCase(name)] = element.getAttribute(name)
    // Runs last, since it may only fill what the refinements left open.
    complete?.(record, element)
    return record
  }
  // With many the result is a list, possibly empty; otherwise it is the first match, or undefined
  // if there is none.
  const read = (sources: Element[], descriptor: Field, way: Element[] = []): unknown =>
    descriptor.many
      ? sources.map((source) => readOne(source, descriptor, way))
      : sources[0] && readOne(sources[0], descriptor, way)
  return read
}

function camelCase(name: string): string {
  // Turns "belongs-to-collection" into belongsToCollection and "dcterms:modified" into
  // dctermsModified.
  return name.toLowerCase().replace(/[-:](.)/g, (_, next: string) => next.toUpperCase())
}

function prefixed(metas: Element[], prefix: string) {
  return metas
    .filter((meta) => meta.getAttribute('property')?.startsWith(prefix))
    .map((meta) => ({
      name: meta.getAttribute('property')!.slice(prefix.length),
      text: elementText(meta),
      refines: meta.getAttribute('refines'),
    }))
}

function readMedia(metas: Element[]): MediaOverlayInfo {
  const narrator: string[] = []
  const duration = new Map<string, number>()
  const media: MediaOverlayInfo = { narrator, duration }
  for (const { name, text, refines } of prefixed(metas, 'media:')) {
    // A duration for which parseClock gives undefined leaves no entry in the map.
    const seconds = name === 'duration' ? parseClock(text) : undefined
    // The key is the id behind the "#": refines="#ch1" is kept under "ch1". Durations that refine
    // nothing share one fallback key, where the last one wins.
    if (seconds !== undefined) duration.set(refines?.split('#')[1] ?? '', seconds)
    if (name === 'narrator') narrator.push(text)
    if (name === 'active-class') media.activeClass = text
    if (name === 'playback-active-class') media.playbackActiveClass = text
  }
  return media
}
