let segmenter: Intl.Segmenter | null | undefined

/** The engine's one sentence segmenter, made at first use; nothing where the platform has none. */
export function getSentenceSegmenter(locale = 'en'): Intl.Segmenter | null {
  if (segmenter === undefined) segmenter = make(locale) ?? make('en') ?? null
  return segmenter
}

function make(locale: string): Intl.Segmenter | undefined {
  try {
    return new Intl.Segmenter(locale, { granularity: 'sentence' })
  } catch {
    return undefined
  }
}
