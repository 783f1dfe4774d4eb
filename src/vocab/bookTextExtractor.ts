/*
 * Turns the bytes of a book into word counts per lemma. Each format has its own reader, and all of
 * them end in profileTexts, which loads the frequency table and the dictionary before it counts.
 * Only EPUB sections pass through the body filter first, so front and back matter in a text or
 * MOBI file is counted along with the rest. Problems with the counts of an EPUB are logged, not
 * thrown, and the profile is returned all the same.
 */
import { ensureDictReady, lemmatizeTokens } from '../dictionary/dictionaryClient'
import { loadMobiEngine } from '../utils/mobiEngine'
import { type BodyFilterResult, filterBodySections } from './book/bodyFilter'
import { ANALYZER_VERSION, countLemmas, type LemmaCounts } from './book/lemmaProfile'
import { loadCocaFrequency } from './cocaFrequency'
import { sum } from './numbers'

export { ANALYZER_VERSION }

/** What the words of a book's body text come to. */
export interface BookLemmaProfile extends LemmaCounts {
  /**
   * For EPUB this includes the sections that the body filter dropped.
   */
  sectionCount: number
  analyzerVersion: number
  /** Words per EPUB section in reading order, 0 for those outside the body; empty for other formats. */
  sectionWords: number[]
}

/**
 * An EPUB with 99 tokens sets off the warning, one with 100 does not.
 */
const FEW_TOKENS = 100

/** Any format but "txt" and "mobi" is read as EPUB. */
export function extractBookLemmaFreq(
  bytes: ArrayBuffer,
  format = 'epub',
): Promise<BookLemmaProfile> {
  if (format === 'txt') return profileTxt(bytes)
  return format === 'mobi' ? profileMobi(bytes) : profileEpub(bytes)
}

async function profileTxt(bytes: ArrayBuffer): Promise<BookLemmaProfile> {
  const { decodeBookText, parseTxtBook } = await import('../utils/txt/txtChapters')
  const { chapters } = parseTxtBook(decodeBookText(bytes).text)
  const paragraphs = chapters.flatMap((chapter) => chapter.paragraphs)
  return profileTexts(paragraphs, chapters.length)
}

async function profileMobi(bytes: ArrayBuffer): Promise<BookLemmaProfile> {
  const { extractMobiText } = await loadMobiEngine()
  // The loaded engine may lack this function. The error travels up to triggerBookAnalysis, which
  // logs it and answers false.
  if (!extractMobiText) throw new Error('mobi engine missing extractMobiText')
  const { text, sectionCount } = await extractMobiText(bytes)
  return profileTexts([text], sectionCount)
}

async function profileEpub(bytes: ArrayBuffer): Promise<BookLemmaProfile> {
  const { readEpubSections } = await import('./book/epubSections')
  const { sections, creators } = await readEpubSections(bytes)
  // The filter gets the creators as well as the sections. Its sectionWords still cover dropped
  // sections, as 0, so positions match the book's reading order.
  const { kept, dropped, sectionWords } = filterBodySections(sections, creators)
  if (dropped.length > 0) logDropped(dropped, sections.length)
  const texts = kept.map(({ text }) => text)
  const profile = await profileTexts(texts, sections.length, sectionWords)
  if (profile.totalTokens < FEW_TOKENS) {
    console.warn('[bookTextExtractor] ⚠️ Very low token count — content extraction may have failed')
  }
  // A book without any tokens is left to the warning above.
  if (profile.totalTokens > 0 && Object.keys(profile.lemmaFreq).length === 0) {
    console.warn('[bookTextExtractor] ⚠️ Tokens found but zero lemmas matched in dictionary')
  }
  return profile
}

async function profileTexts(
  texts: string[],
  sectionCount: number,
  sectionWords: number[] = [],
): Promise<BookLemmaProfile> {
  const table = await loadCocaFrequency()
  // Asked once before counting, so that one book is counted wholly with the dictionary or wholly
  // without it. The substitute returns one null per token, which keeps results and tokens in step.
  const isReady = await ensureDictReady()
  const counts = await countLemmas(texts, {
    table,
    // One that opens only half way through would leave a hole in the counts.
    lemmatizeTokens: isReady ? lemmatizeTokens : async (tokens) => tokens.map(() => null),
  })
  return { ...counts, sectionCount, analyzerVersion: ANALYZER_VERSION, sectionWords }
}

function logDropped(dropped: BodyFilterResult['dropped'], sectionCount: number): void {
  const words = sum(dropped.map((section) => section.words))
  console.info(
    `[bookTextExtractor] body filter dropped ${dropped.length}/${sectionCount} sections (${words} words):`,
    dropped.map(({ label, href }) => label || href).join(' | '),
  )
}
