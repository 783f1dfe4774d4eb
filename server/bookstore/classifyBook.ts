import type { CatalogBook } from '../../src/library/catalog/catalogFiles'
import type { BookFacts } from './stock'

/** The first rule that one of a book's subjects matches gives its category and form. */
const SUBJECT_RULES: [subject: RegExp, category: string, form: string][] = [
  [/\b(fables|fairy tales)\b/i, '童话与童书', '童话寓言'],
  [/\b(juvenile|children)/i, '童话与童书', ''],
  [/\b(drama|plays|comedies|tragedies)\b/i, '戏剧', '戏剧'],
  [/\b(poetry|poems)\b/i, '诗歌', '诗歌'],
  [/\b(detective|mystery|crime)\b/i, '推理悬疑', ''],
  [/\b(adventure|fantasy|science fiction|time travel|horror)\b/i, '冒险与幻想', ''],
  [/\b(fiction|stories)\b/i, '经典文学', ''],
  [/biography|\b(essays|history|philosophy|nonfiction)\b/i, '纪实与思想', ''],
]

const SOURCE_PAGES = [
  ['standardebooks', /^https:\/\/standardebooks\.org\//],
  ['gutenberg', /^https?:\/\/(www\.)?gutenberg\.org\//],
] as const

/** Where a book from outside belongs and where it came from, as far as its metadata tells. */
export function classifyBook({
  subjects,
  identifiers,
}: BookFacts): Pick<CatalogBook, 'category' | 'form' | 'source' | 'sourceUrl'> {
  const rule = SUBJECT_RULES.find(([pattern]) => subjects.some((subject) => pattern.test(subject)))
  const [, category = '经典文学', form = ''] = rule ?? []
  for (const [source, pattern] of SOURCE_PAGES) {
    const page = identifiers.map((id) => id.replace(/^url:/, '')).find((id) => pattern.test(id))
    if (page) return { category, form, source, sourceUrl: page.replace(/^http:/, 'https:') }
  }
  return { category, form, source: '', sourceUrl: '' }
}
