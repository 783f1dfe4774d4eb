import { splitDefinitionParts } from '../glossLines'
import { verbLemma } from '../lemmaCandidates'
import type { WordMeaning } from '../wordMeaning'
import type { DictHeadwordEntry } from './protocol'

interface Part {
  word: string
  pos?: string
  gloss?: string
}

type FindMeaning = (word: string) => WordMeaning | null

/** "Ill-dressed" and "new-hatched" tell how and when, so a verb follows. */
const ADVERBS_BEFORE_VERBS = new Set(['first', 'fresh', 'ill', 'last', 'new'])

/**
 * Every second hyphenated word of a novel was made up for its sentence. Both its words together tell
 * what it means: "coat 外套 + pocket 口袋".
 */
export function explainCompound(compound: string, findMeaning: FindMeaning): DictHeadwordEntry[] {
  const words = compound.split('-')
  const [first = '', second = ''] = words
  // "Re-" and "un-" are no words, nor is what a stammer repeats.
  if (words.length !== 2 || words.some(({ length }) => length < 3)) return []
  const describing = mainSenseOf(first, findMeaning(first))
  const isDescription =
    /^(?:adj|num)\./.test(describing.pos ?? '') && !ADVERBS_BEFORE_VERBS.has(first)
  const described =
    (isDescription && describedNoun(second, findMeaning)) ||
    mainSenseOf(second, findMeaning(second))
  if (!describing.gloss || !described.gloss) return []
  const t = [describing, described].map(({ word, gloss }) => `${word} ${gloss}`).join(' + ')
  return [{ headword: compound, entry: { t: `${compoundPos(described)} ${t}` } }]
}

/** "Brown-eyed" and "two-headed" speak of an eye and a head, not of what the verbs mean. */
function describedNoun(word: string, findMeaning: FindMeaning): Part | undefined {
  const base = verbLemma(word)
  if (!word.endsWith('ed') || base === word) return undefined
  const groups = findMeaning(base)?.groups ?? []
  const noun = groups.find(({ pos }) => pos === 'n.')
  const own = findMeaning(word)
  // "Leaved" itself says 有叶的; as a noun, "leave" is a holiday.
  const hasBetterAdjective = own?.headword === word && own.groups[0]?.pos === 'adj.'
  if (!noun || (noun !== groups[0] && hasBetterAdjective)) return undefined
  return { word, pos: noun.pos, gloss: splitDefinitionParts(noun.definitions[0] ?? '')[0] }
}

function mainSenseOf(word: string, found: WordMeaning | null): Part {
  const group = found?.groups[0]
  return { word, pos: group?.pos, gloss: splitDefinitionParts(group?.definitions[0] ?? '')[0] }
}

/** A compound is what its second word is, but "blue-veined" and "cat-like" describe something. */
function compoundPos({ word, pos = 'n.' }: Part): string {
  if (/(?:ed|ing|like)$/.test(word)) return 'adj.'
  if (!pos.startsWith('v')) return pos
  const isParticiple = !word.endsWith('s') && verbLemma(word) !== word
  return isParticiple ? 'adj.' : 'n.'
}
