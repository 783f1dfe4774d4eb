/** What the words of a book's body text come to. */
export interface BookLemmaProfile {
  totalTokens: number
  lemmaFreq: Record<string, number>
  sectionCount: number
  analyzerVersion: number
  /** Words per EPUB section in reading order, 0 for those outside the body; empty for other formats. */
  sectionWords: number[]
}

/** Names the whole counting rule; counts of another version are made again. */
export const ANALYZER_VERSION = 9

// Stand-in until the analyser exists: it answers as for a book that cannot be read.
export async function extractBookLemmaFreq(
  _bytes: ArrayBuffer,
  _format: string,
): Promise<BookLemmaProfile> {
  throw new Error('The text of books cannot be analysed yet')
}
