import { parseCardBack, parseStoredDefinitions } from '../../db/cards/cardBack'
import type { Card, CardDefinition, WordLinkGroup } from '../../db/schema'
import type { SenseCandidateGroup } from '../../dictionary/senseCandidates'
import { collapseLower } from '../../utils/foldText'
import { parseWordLinkGroups } from '../../words/links/linkGroups'

/** What the card editor changes on a card. */
export interface CardEditState {
  defs: CardDefinition[]
  linkGroups: WordLinkGroup[]
  note: string
}

export function cardToEditState(
  card: Pick<Card, 'definitions' | 'back' | 'wordLinks' | 'notes'>,
): CardEditState {
  const stored = parseStoredDefinitions(card.definitions)
  return {
    defs: stored.length ? stored : (parseCardBack(card.back).definitions ?? []),
    linkGroups: parseWordLinkGroups(card.wordLinks),
    note: card.notes ?? '',
  }
}

/** Differs as soon as there is something to save; the note is kept apart while it is typed. */
export function editStateKey({ defs, linkGroups }: CardEditState, note: string): string {
  return JSON.stringify({ defs, linkGroups, note })
}

/** The dictionary's senses as definitions, each with the example at its own place in the group. */
export function flattenDictSenses(
  groups: Pick<SenseCandidateGroup, 'pos' | 'definitions' | 'examples'>[],
): CardDefinition[] {
  return groups.flatMap(({ pos, definitions, examples }) =>
    definitions.map((text, i) => {
      const { en, zh } = examples[i] ?? {}
      return newDefinition({ pos, text, example: en, exampleTranslation: zh })
    }),
  )
}

export const normalizeDefText = collapseLower

export function indexOfDefinition(
  definitions: CardDefinition[],
  { pos, text }: Pick<CardDefinition, 'pos' | 'text'>,
): number {
  const wanted = normalizeDefText(text)
  return definitions.findIndex(
    (other) => other.pos === pos && normalizeDefText(other.text) === wanted,
  )
}

/** Takes a definition away when the list has it, else adds it at the end. */
export function toggleDefinition(
  definitions: CardDefinition[],
  definition: CardDefinition,
): CardDefinition[] {
  const place = indexOfDefinition(definitions, definition)
  return place < 0 ? [...definitions, newDefinition(definition)] : definitions.toSpliced(place, 1)
}

function newDefinition({ pos, text, example, exampleTranslation }: CardDefinition): CardDefinition {
  return {
    pos,
    text,
    ...(example && { example }),
    ...(exampleTranslation && { exampleTranslation }),
  }
}
