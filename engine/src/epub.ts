/** EPUB books, versions 2 and 3. */
export { EPUB } from './epub/book'
export type { EpubMetadata } from './epub/bookMetadata'
export type { ManifestItem, Resources } from './epub/package'
