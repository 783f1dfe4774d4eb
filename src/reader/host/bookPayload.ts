/*
 * Packs an opened book into the Blob that the reader frame loads through an object URL. EPUB and
 * MOBI bytes pass through untouched, while plain text is decoded, split into chapters and sent as
 * JSON. For an article with a quiz, the payload also tells which forms of the target words occur
 * in the paragraphs, so it depends on more than the book's own data.
 */
import { bookFormatOf, txtFoldStyleOf, txtRuleVersionOf } from '../../db/database'
import { escapeRegExp } from '../../utils/text/escapeRegExp'
import { decodeBookText, parseTxtBook } from '../../utils/txt/txtChapters'
import type { ArticleMeta, OpenBook } from './openBook'

const BLOB_TYPES = {
  txt: 'application/x-nuvik-txt',
  mobi: 'application/x-mobipocket-ebook',
  epub: 'application/epub+zip',
}

/** The book as the reader page takes it: text is decoded and split here, other formats go as they are. */
export function bookToBlob(book: OpenBook): Blob {
  const format = bookFormatOf(book.meta)
  const content = format === 'txt' ? JSON.stringify(buildTxtBookPayload(book)) : book.data
  return new Blob([content], { type: BLOB_TYPES[format] })
}

function buildTxtBookPayload({ meta, data, kind, article }: OpenBook) {
  const isArticle = kind === 'article'
  const ruleVersion = txtRuleVersionOf(meta)
  const { chapters } = parseTxtBook(decodeBookText(data, ruleVersion).text, {
    ruleVersion,
    fallbackTitle: meta.title,
    foldStyle: txtFoldStyleOf(meta),
    chapterTitle: isArticle ? 'book-title' : undefined,
  })
  // A function, so that the paragraphs are gathered only for an article with a target count.
  const paragraphs = () => chapters.flatMap((chapter) => chapter.paragraphs)
  // A title of spaces alone gives way to the first chapter's title. Fields left undefined vanish
  // in JSON.stringify.
  return {
    ruleVersion,
    title: meta.title.trim() || chapters[0]?.title || 'Untitled',
    chapters,
    articleEnd: article?.targetCount ? articleEndOf(article, paragraphs()) : undefined,
    layout: isArticle ? 'article' : undefined,
  }
}

function articleEndOf({ targetCount, targetWords }: ArticleMeta, paragraphs: string[]) {
  const targetMarks = collectTargetMarks(paragraphs, targetWords)
  return {
    targetCount,
    targetWords: targetWords.length ? targetWords : undefined,
    targetMarks: targetMarks.length ? targetMarks : undefined,
  }
}

/** The forms in which each target word stands in the text; words without any are left out. */
function collectTargetMarks(paragraphs: string[], targetWords: string[]) {
  const text = paragraphs.join('\n')
  return targetWords.flatMap((target) => {
    const word = target.trim().toLowerCase()
    const hits = [...new Set(targetWordHits(text, word))]
    return hits.length ? [{ word, hits }] : []
  })
}

function targetWordHits(text: string, word: string): string[] {
  // An empty word would leave a pattern that matches the empty string at word edges.
  if (!word) return []
  // For "walk" this finds "Walked" and "walking"; for "make" it misses "making", since endings are
  // only appended.
  return text.match(new RegExp(`\\b${escapeRegExp(word)}(?:s|es|ed|d|ing)?\\b`, 'gi')) ?? []
}
