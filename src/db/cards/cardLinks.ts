/*
 * Gathers, for staged words, their links grouped by type and their trimmed note. A single word
 * takes the same batch path as many. Links, notes and the type catalogue load side by side, but
 * the notes on word pairs have to wait for the links, which name the pairs.
 */
import type { StagedWord, WordLinkGroup } from '../schema'
import { type LinkTypeCatalog, linkTypeCatalog, linkTypeMetaOf } from '../words/linkTypes'
import { getWordPairNotesMap, pairKeyString } from '../words/pairNotes'
import { getWordLinksMap, type WordLinksByType } from '../words/wordLinks'
import { getWordNotesMap } from '../words/wordNotes'

/** What a new card takes over from its staged word's links and note. */
export interface CardLinkInfo {
  groups: WordLinkGroup[]
  note?: string
}

type LinkableWord = Pick<StagedWord, 'id' | 'word'>

export async function buildCardLinkInfo(word: LinkableWord): Promise<CardLinkInfo> {
  // A word without an id is filtered out of the batch and so ends up with this empty result.
  return (await prefetchCardLinkInfo([word])).get(word.id) ?? { groups: [] }
}

/** The same for many staged words, by their ids. */
export async function prefetchCardLinkInfo(
  words: LinkableWord[],
): Promise<Map<number, CardLinkInfo>> {
  const saved = words.filter(({ id }) => id)
  const ids = saved.map(({ id }) => id)
  const [linksOf, notes, { order, meta }] = await Promise.all([
    getWordLinksMap(ids),
    getWordNotesMap(ids),
    linkTypeCatalog(),
  ])
  const pairNotes = await getWordPairNotesMap(
    saved.flatMap(({ id, word }) =>
      Object.entries(linksOf.get(id) ?? {}).flatMap(([type, refs]) =>
        refs.map((ref) => ({ a: word, b: ref.word, type })),
      ),
    ),
  )
  return new Map(
    saved.map(({ id, word }) => {
      // An empty word gets no groups, yet its own note is still returned.
      const links = word ? linksOf.get(id) : undefined
      const groups = links ? buildLinkGroups(order, meta, links, word, pairNotes) : []
      const note = notes.get(id)?.trim()
      return [id, { groups, ...(note && { note }) }]
    }),
  )
}

/** A word's links as a card shows them, with the notes on its pairs. */
function buildLinkGroups(
  order: LinkTypeCatalog['order'],
  meta: LinkTypeCatalog['meta'],
  links: WordLinksByType,
  word: string,
  pairNotes: Map<string, string>,
): WordLinkGroup[] {
  // Catalogue order comes first, then types that only the links know: order a, b with links of b
  // and x gives a, b, x, and a drops out below for having no words.
  const types = new Set([...order, ...Object.keys(links)])
  return [...types].flatMap((type) => {
    const linkedWords = new Set(links[type]?.map((ref) => ref.word))
    if (!linkedWords.size) return []
    const items = Array.from(linkedWords, (linked) => {
      const note = pairNotes.get(pairKeyString(word, linked, type))
      return { word: linked, ...(note && { note }) }
    })
    return [{ type, ...linkTypeMetaOf(meta, type), items }]
  })
}
