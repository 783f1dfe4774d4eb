import { mainSensesFirst, type PosGroup, splitDefinitionParts } from '../glossLines'
import { verbLemma } from '../lemmaCandidates'
import type { DictHeadwordEntry } from './protocol'

interface Part {
  word: string
  pos?: string
  gloss?: string
}

/** The one entry that a look-up would show for a word. */
type FindMainEntry = (word: string) => DictHeadwordEntry | undefined

/** "Ill-dressed" and "new-hatched" tell how and when, so a verb follows. */
const ADVERBS_BEFORE_VERBS = new Set(['first', 'fresh', 'ill', 'last', 'new'])

/**
 * Every second hyphenated word of a novel was made up for its sentence. Both its words together tell
 * what it means: "coat 外套 + pocket 口袋".
 */
export function explainCompound(
  compound: string,
  findMainEntry: FindMainEntry,
): DictHeadwordEntry[] {
  const words = compound.split('-')
  const [first = '', second = ''] = words
  // "Re-" and "un-" are no words, nor is what a stammer repeats.
  if (words.length !== 2 || words.some(({ length }) => length < 3)) return []
  const describing = mainSenseOf(first, findMainEntry(first))
  const isDescription =
    /^(?:adj|num)\./.test(describing.pos ?? '') && !ADVERBS_BEFORE_VERBS.has(first)
  const described =
    (isDescription && describedNoun(second, findMainEntry)) ||
    mainSenseOf(second, findMainEntry(second))
  if (!describing.gloss || !described.gloss) return []
  const t = [describing, described].map(({ word, gloss }) => `${word} ${gloss}`).join(' + ')
  return [{ headword: compound, entry: { t: `${compoundPos(described)} ${t}` } }]
}

/** "Brown-eyed" and "two-headed" speak of an eye and a head, not of what the verbs mean. */
function describedNoun(word: string, findMainEntry: FindMainEntry): Part | undefined {
  const base = verbLemma(word)
  if (!word.endsWith('ed') || base === word) return undefined
  const groups = groupsOf(findMainEntry(base))
  const noun = groups.find(({ pos }) => pos === 'n.')
  const own = findMainEntry(word)
  // "Leaved" itself says 有叶的; as a noun, "leave" is a holiday.
  const hasBetterAdjective = own?.headword === word && groupsOf(own)[0]?.pos === 'adj.'
  if (!noun || (noun !== groups[0] && hasBetterAdjective)) return undefined
  return { word, pos: noun.pos, gloss: splitDefinitionParts(noun.definitions[0] ?? '')[0] }
}

function mainSenseOf(word: string, found: DictHeadwordEntry | undefined): Part {
  const [group] = groupsOf(found)
  return { word, pos: group?.pos, gloss: splitDefinitionParts(group?.definitions[0] ?? '')[0] }
}

function groupsOf(found: DictHeadwordEntry | undefined): PosGroup[] {
  return found ? mainSensesFirst(found.entry) : []
}

/** A compound is what its second word is, but "blue-veined" and "cat-like" describe something. */
function compoundPos({ word, pos = 'n.' }: Part): string {
  if (/(?:ed|ing|like)$/.test(word)) return 'adj.'
  if (!pos.startsWith('v')) return pos
  const isParticiple = !word.endsWith('s') && verbLemma(word) !== word
  return isParticiple ? 'adj.' : 'n.'
}
