import type { DictionaryQueries } from './queries'

const SHORTEST_BASE = 3

/**
 * The headword of a form that neither the dictionary nor the lemmatiser knows, such as "slimmed",
 * "remedied" and "hearties". A plain -s or -es, or -er after a verb, would also take the French
 * "toutes" and "donner" for English.
 */
export function baseByEnding(queries: DictionaryQueries, word: string): string | undefined {
  const isAdjective = (base: string) => /^adj\./m.test(queries.entryOf(base)?.t ?? '')
  const bases = [
    ...basesBefore(/(?:ed|ing)$/, word),
    ...basesBefore(/(?:er|est)$/, word).filter(isAdjective),
    word.replace(/ies$/, 'y').replace(/oes$/, 'o'),
  ].filter((base) => base.length >= SHORTEST_BASE)
  const missing = queries.missingHeadwords(bases)
  return bases
    .filter((base) => !missing.has(base))
    .sort((a, b) => queries.rankOf(a) - queries.rankOf(b))[0]
}

/** What may have stood before an ending: "remedy", "smile" and "slim" change before "-ed". */
function basesBefore(ending: RegExp, word: string): string[] {
  const stem = word.replace(ending, '')
  if (stem === word) return []
  const isDoubled = stem.at(-1) === stem.at(-2)
  return [stem.replace(/i$/, 'y'), `${stem}e`, ...(isDoubled ? [stem.slice(0, -1)] : [])]
}
