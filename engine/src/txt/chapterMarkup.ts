import { escapeHtml } from '../shared/markup/escapeHtml'
import type { TxtArticleEnd, TxtChapter } from './payload'
import { ARTICLE_CSS, ARTICLE_END_CSS } from './styles'
import { markTargetWords, nonEmptyTexts } from './targetWords'

interface ChapterOptions {
  isArticle: boolean
  markForms: string[]
  /** Set for the last chapter of an article only. */
  end?: TxtArticleEnd
}

/**
 * The document of one chapter. Positions count its elements, so the heading stays the body's first
 * element and paragraph k the one after it, whatever else an article shows.
 */
export function chapterMarkup(
  chapter: TxtChapter,
  { isArticle, markForms, end }: ChapterOptions,
): string {
  const title = chapter.title ?? ''
  const endBlock = end ? articleEndMarkup(end) : ''
  const styles = [
    ...(markForms.length || endBlock ? [ARTICLE_END_CSS] : []),
    ...(isArticle ? [ARTICLE_CSS] : []),
  ]
  return [
    '<!doctype html><html><head><meta charset="utf-8">',
    `<title>${escapeHtml(title)}</title>`,
    ...styles.map((css) => `<style>${css}</style>`),
    '</head>',
    isArticle ? '<body class="nuvik-article">' : '<body>',
    headingTag(chapter, isArticle),
    `${escapeHtml(title)}</h1>`,
    ...(chapter.paragraphs ?? []).map((text) => `<p>${markTargetWords(text, markForms)}</p>`),
    `${endBlock}</body></html>`,
  ].join('')
}

/** A hidden heading keeps its text, in which places of former versions may lie. */
function headingTag({ title = '', titleIsExcerpt }: TxtChapter, isArticle: boolean): string {
  if (titleIsExcerpt) return '<h1 hidden>'
  return isArticle ? `<h1 class="${titleSize(title)}">` : '<h1>'
}

function titleSize(title: string): string {
  if (title.length <= 40) return 'nuvik-at--s'
  return title.length <= 80 ? 'nuvik-at--m' : 'nuvik-at--l'
}

/** Empty without a count of words to test. */
function articleEndMarkup({ targetCount, targetWords }: TxtArticleEnd): string {
  const count = Number(targetCount)
  if (!(count > 0)) return ''
  const words = nonEmptyTexts(targetWords)
  const chips = words.map((word) => `<span class="ne-word">${escapeHtml(word)}</span>`).join('')
  return [
    '<div class="nuvik-article-end" data-nuvik-no-lookup="">',
    '<span class="ne-rule"></span>',
    words.length ? `<span class="ne-words">${chips}</span>` : '',
    '<span class="ne-done">读完了</span>',
    '<span class="ne-sub">约 1 分钟 · 不认识的词会提前复习</span>',
    '<button type="button" class="ne-btn" data-nuvik-action="judge">',
    `测一测这 ${Math.trunc(count)} 个词</button></div>`,
  ].join('')
}
