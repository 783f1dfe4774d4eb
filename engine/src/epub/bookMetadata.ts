/*
 * Turns the parsed package metadata into the flat record that the book exposes. Single values are
 * copied over first, the publisher's text among them; then creators and contributors are sorted by
 * role into lists on the same record. That order matters, because a publisher already set as text
 * keeps people in that role out.
 */
import type { BookMetadata } from '../shared/book'
import type { ParsedMetadata } from './metadata'

export interface Contributor {
  name: string
  sortAs?: string | null
}

/** What the rest of the system shows and keeps about a book. */
export interface EpubMetadata extends BookMetadata {
  title?: string
  subtitle?: string
  sortAs?: string | null
  language: string[]
  identifier: string
  description?: string
  rights?: string
  published?: string
  modified?: string
  subject: { name: string; code: unknown; scheme: unknown }[]
  /** The text that the package gives, or else the contributors in that role. */
  publisher?: string | Contributor[]
  author?: Contributor[]
  contributor?: Contributor[]
  artist?: Contributor[]
  producer?: Contributor[]
  colorist?: Contributor[]
  editor?: Contributor[]
  illustrator?: Contributor[]
  narrator?: Contributor[]
  translator?: Contributor[]
}

const ROLES = {
  art: 'artist',
  aut: 'author',
  bkp: 'producer',
  clr: 'colorist',
  edt: 'editor',
  ill: 'illustrator',
  nrt: 'narrator',
  trl: 'translator',
  pbl: 'publisher',
} as const

export function bookMetadata(parsed: ParsedMetadata, identifier: string): EpubMetadata {
  const { title, publisher, description, rights, subject } = parsed
  // The first title counts as the main one whatever its type. A subject is dropped only when it
  // has neither text nor code.
  const metadata: EpubMetadata = {
    title: title[0]?.value,
    subtitle: title.find(({ titleType }) => titleType === 'subtitle')?.value,
    sortAs: title[0]?.fileAs,
    language: parsed.language,
    identifier,
    description: description?.value,
    publisher: publisher?.value,
    rights: rights?.value,
    published: parsed.date,
    modified: parsed.dctermsModified,
    subject: subject
      .filter(({ value, term }) => value || term)
      .map(({ value, term, authority }) => ({ name: value, code: term, scheme: authority })),
  }
  addContributors(metadata, parsed.creator, 'author')
  addContributors(metadata, parsed.contributor, 'contributor')
  return metadata
}

function addContributors(
  metadata: EpubMetadata,
  people: ParsedMetadata['creator'],
  fallback: 'author' | 'contributor',
): void {
  for (const { value, fileAs, role } of people) {
    // Codes count when they have no scheme or the MARC one; anything else becomes the fallback.
    // `Object.hasOwn` keeps a code such as "constructor" from matching an inherited property.
    const keys = role.map(({ value: code, scheme }) =>
      (!scheme || scheme === 'marc:relators') && Object.hasOwn(ROLES, code)
        ? ROLES[code as keyof typeof ROLES]
        : fallback,
    )
    // The set lists a person once per key: two unknown roles of a creator both become `author` yet
    // add one entry, while "aut" and "ill" add one to each list.
    for (const key of new Set(keys.length > 0 ? keys : [fallback])) {
      const list = metadata[key] ?? []
      // The publisher that the package names itself outweighs people in that role.
      if (typeof list === 'string') continue
      list.push({ name: value, sortAs: fileAs })
      metadata[key] = list
    }
  }
}
