const PARTICLES: ReadonlySet<string> = new Set(
  'up down off over round around out in on by through along across beyond past behind'.split(' '),
)

export function countWords(text: string): number {
  return text.match(/\S+/g)?.length ?? 0
}

export function isMultiWord(text: string): boolean {
  return countWords(text) > 1
}

/** Whether a selection reads as a sentence, which has a translation but no short meaning. */
export function isSentenceLike(text: string): boolean {
  const words = countWords(text)
  return words >= 9 || (words >= 3 && /[.!?…]/.test(text.trimEnd().slice(-2)))
}

/** A particle is usually half of a phrasal verb, so its own part of speech would mislead. */
export function isParticleWord(text: string): boolean {
  return PARTICLES.has(text.trim().toLowerCase())
}
