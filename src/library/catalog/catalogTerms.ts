/** The fixed vocabularies of the catalog; the server's texts are matched exactly. */

export const BOOKSTORE_CATEGORIES = [
  '经典文学',
  '推理悬疑',
  '冒险与幻想',
  '童话与童书',
  '诗歌',
  '戏剧',
  '纪实与思想',
] as const

export const CATALOG_BOOK_FORMS: ReadonlySet<unknown> = new Set(
  '长篇小说 短篇集 童话寓言 诗歌 戏剧 随笔杂文 回忆录 传记 说理文章'.split(' '),
)

export const CATALOG_BOOK_TAGS: ReadonlySet<unknown> = new Set(
  `推理悬疑 冒险行动 科幻 奇幻传说 恐怖怪奇 爱情情感 战争与革命 海上与旅行 自然与田园 社会与政治
  宗教与灵性 哲学与思想 经济与商业 艺术与美学 讽刺幽默 成长与少年 女性书写 儿童与童书 身份与异乡`.split(
    /\s+/,
  ),
)

export const BOOK_SOURCE_NAMES: ReadonlyMap<string, string> = new Map([
  ['gutenberg', 'Project Gutenberg'],
  ['standardebooks', 'Standard Ebooks'],
])

/** "4 千词", "12.3 万词", or nothing for an unknown count. */
export function formatWordCountZh(count: number): string {
  if (!Number.isFinite(count) || count <= 0) return ''
  return count < 10_000 ? `${Math.round(count / 1000)} 千词` : `${(count / 10_000).toFixed(1)} 万词`
}
