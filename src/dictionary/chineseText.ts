/** Words that carry no meaning of their own in a gloss. */
const ZH_PARTICLES = new Set('的 了 地 得 着 过 之 其 此 该 而 并 即 指 表示 用于'.split(' '))

/** The index gives at least this prominence to the terms that the team chose for a word. */
export const GIVEN_PROMINENCE = 2000

/** And at least this to the everyday terms that the team lists with their English words. */
export const EVERYDAY_PROMINENCE = 4000

let segmenter: Intl.Segmenter | undefined

/** Whether a text consists of Han characters and is more than a particle. */
export function isChineseTerm(text: string): boolean {
  return /^[\u4e00-\u9fff]+$/.test(text) && !ZH_PARTICLES.has(text)
}

/** The Chinese words of a text in order; single characters where the platform can't find words. */
export function segmentChinese(text: string): string[] {
  if (!Intl.Segmenter) return [...text].filter(isChineseTerm)
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'word' })
  return [...segmenter.segment(text)]
    .filter(({ segment, isWordLike }) => isWordLike && isChineseTerm(segment))
    .map(({ segment }) => segment)
}
