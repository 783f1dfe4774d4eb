/*
 * Turns the app's JSON payload into a book whose sections are built on demand. Opening it reads
 * the whole blob and parses it once; chapter markup is made when a section is first loaded or
 * parsed, then kept in a map shared by both ways in. Blob URLs live in a second map, so a section
 * can be unloaded and loaded again without rebuilding its markup.
 */
import type { EngineBook, EngineSection } from '../shared/book'
import { resolveFakeSpineCFI } from '../shared/fakeSpineCfi'
import { makeBlobReader } from '../shared/files/blobReader'
import { chapterMarkup } from './chapterMarkup'
import { parsePayload, sectionIdOf, type TxtChapter } from './payload'
import { markFormsOf } from './targetWords'

/** Tells the app's text books and articles from every other file. */
export const TXT_PAYLOAD_MIME = 'application/x-nuvik-txt'

/** Opens a text book or article that the app has already cut into chapters and paragraphs. */
export async function makeTxtBook(file: Blob): Promise<EngineBook> {
  const read = await makeBlobReader(file)
  const payload = parsePayload(new TextDecoder().decode(await read(0, file.size)))
  const chapters = payload.chapters ?? []
  const isArticle = payload.layout === 'article'
  const markForms = markFormsOf(payload.articleEnd)
  const markup = new Map<number, string>()
  const urls = new Map<number, string>()

  // The cached markup outlives a release. Only the last index receives the end block, so in a book
  // of three chapters that is index 2.
  const htmlOf = (index: number): string => {
    const end = index === chapters.length - 1 ? payload.articleEnd : undefined
    const html = markup.get(index) ?? chapterMarkup(chapters[index]!, { isArticle, markForms, end })
    markup.set(index, html)
    return html
  }
  // Forgetting the URL along with revoking it makes the next load create a fresh one; without a
  // live URL this does nothing.
  const release = (index: number) => {
    const url = urls.get(index)
    if (url) URL.revokeObjectURL(url)
    urls.delete(index)
  }

  const sections = chapters.map(
    (chapter, index): EngineSection => ({
      id: sectionIdOf(index),
      size: sizeOf(chapter),
      load() {
        const url =
          urls.get(index) ?? URL.createObjectURL(new Blob([htmlOf(index)], { type: 'text/html' }))
        urls.set(index, url)
        return url
      },
      unload: () => release(index),
      // Parses the same string that is displayed, so positions found in this document also fit the
      // shown one.
      createDocument: async () => new DOMParser().parseFromString(htmlOf(index), 'text/html'),
    }),
  )

  const metadata = { title: payload.title || 'Untitled', author: '', language: 'en' }
  return {
    metadata,
    rendition: { layout: 'reflowable' },
    sections,
    toc: chapters.map(({ title }, index) => ({
      label: title || `#${index + 1}`,
      href: sectionIdOf(index),
    })),
    resolveHref(href) {
      const index = sections.findIndex(({ id }) => id === href)
      return index < 0 ? null : { index, anchor: (doc) => doc.documentElement }
    },
    splitTOCHref: (href) => [href, null],
    getTOCFragment: (doc) => doc.documentElement,
    isExternal: () => false,
    resolveCFI: (cfi) => resolveFakeSpineCFI(cfi, sections.length),
    destroy() {
      for (const index of [...urls.keys()]) release(index)
      markup.clear()
    },
  }
}

/** Bytes of text; an empty chapter still weighs something, or nothing could be read "through" it. */
function sizeOf({ paragraphs }: TxtChapter): number {
  // Counts UTF-8 bytes, separators included: "ab" and "é" give 2 + 2 + 2 = 6.
  return Math.max(1, new TextEncoder().encode((paragraphs ?? []).join('\n\n')).length)
}
