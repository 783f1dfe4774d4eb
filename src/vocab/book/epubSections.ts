/*
 * Opens an EPUB with the reading engine and turns it into the sections that the body filter works
 * on. Labels are first gathered from the contents tree into a map keyed by normalized path; then
 * the sections are read one after another in book order, with a pause after each. A section that
 * fails to load yields empty text, so it does not cost the rest of the book.
 */
import { EPUB } from '../../../engine/src/epub'
import type { EngineSection, TocItem } from '../../../engine/src/shared/book'
import { makeZipLoader } from '../../../engine/src/shared/files/zipLoader'
import { textWithBlockBreaks } from '../../../engine/src/shared/text/blockBreaks'
import { createTimeSlicer } from '../../utils/yieldToMain'
import type { BookSection } from './bodyFilter'

/** The plain text of every section, numbered as the reader numbers them, and the book's authors. */
export async function readEpubSections(
  bytes: ArrayBuffer,
): Promise<{ sections: BookSection[]; creators: string[] }> {
  const book = await new EPUB(await makeZipLoader(new Blob([bytes]))).init()
  try {
    const pause = createTimeSlicer()
    if (!book.toc) {
      console.warn(
        '[bookTextExtractor] navigation unavailable, body filter degrades to head-only:',
        'no table of contents',
      )
    }
    const labels = collectLabels(book.toc ?? [], new Map())
    const sections: BookSection[] = []
    for (const [index, section] of book.sections.entries()) {
      // Must be normalized just as the keys of the label map are, or the lookup misses.
      const href = normalizeHref(String(section.id))
      // The engine takes the entries of contents pages out of the table of contents.
      const [label = '', ...laterLabels] = section.nuvikHiddenToc
        ? ['Contents']
        : (labels.get(href) ?? [])
      // Pushed even when the text is empty, since dropping one would shift the numbers of all
      // later sections.
      sections.push({ href, label, laterLabels, text: await readText(section, index) })
      await pause()
    }
    return { sections, creators: book.parsedMetadata.creator.map(({ value }) => value) }
  } finally {
    book.destroy()
  }
}

async function readText(section: EngineSection, index: number): Promise<string> {
  try {
    const body = (await section.createDocument?.())?.body
    return body ? textWithBlockBreaks(body) : ''
  } catch (error) {
    console.warn(`[bookTextExtractor] Failed to load section ${index} (url=${section.id}):`, error)
    return ''
  }
}

/** The labels of all entries that lead into each section. */
function collectLabels(entries: TocItem[], labels: Map<string, string[]>): Map<string, string[]> {
  for (const { href, label, subitems } of entries) {
    // Entries without a target, or with a bare "#fragment", give an empty path and are skipped,
    // but their children are still visited.
    const path = normalizeHref(href ?? '')
    // Appends, because entries such as "a.xhtml#one" and "a.xhtml#two" share a path. The first
    // becomes the section's label, the others its later labels.
    if (path) labels.set(path, [...(labels.get(path) ?? []), label?.trim() ?? ''])
    collectLabels(subitems ?? [], labels)
  }
  return labels
}

function normalizeHref(href: string): string {
  // The fragment goes before decoding, so that an encoded "%23" in a file name is not taken for
  // its start: "./a%20b.xhtml#p2" becomes "a b.xhtml".
  const path = href.replace(/#.*/s, '').replace(/^\.\//, '')
  try {
    return decodeURIComponent(path)
  } catch {
    // A stray "%", as in "100%.xhtml", makes decoding throw; the raw path still serves as a key.
    return path
  }
}
