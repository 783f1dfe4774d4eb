import { parseWordLinkGroups } from '../../cards/back/linkGroups'
import { parseCardBack, parseStoredDefinitions } from '../../db/cards/cardBack'
import { buildSummaryHtml } from '../../db/cards/cardSummary'
import { cardWordOf } from '../../db/cards/cardWords'
import type { Card, CardDefinition, WordLinkGroup } from '../../db/schema'
import type { LinkTypeMeta } from '../../db/words/linkTypes'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import { collapseLower } from '../../utils/text/foldText'
import { CORE_POS } from '../../utils/text/posText'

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

/** Differs as soon as there is something to save. */
export function editStateKey({ defs, linkGroups, note }: CardEditState): string {
  return JSON.stringify({ defs, linkGroups, note })
}

/** The fields that a save writes, undefined for one to clear; null when no sense is left. */
export function serializeEditedCard(
  { defs, linkGroups, note }: CardEditState,
  card: Card,
  meta: Record<string, LinkTypeMeta>,
): Pick<Card, 'definitions' | 'back' | 'wordLinks' | 'notes'> | null {
  if (defs.length === 0) return null
  const definitions = defs.map((def) => ({
    ...newDefinition(def),
    ...(def.senseNote && { senseNote: def.senseNote }),
  }))
  const groups = linkGroups
    .filter(({ items }) => items.length > 0)
    .map((group) => (Object.hasOwn(meta, group.type) ? { ...group, ...meta[group.type] } : group))
  return {
    definitions: JSON.stringify(definitions),
    back: buildSummaryHtml({
      word: cardWordOf(card),
      phonetic: card.phonetic,
      soundFilename: soundNamesIn(card.front)[0],
      definitions,
    }),
    wordLinks: groups.length > 0 ? JSON.stringify(groups) : undefined,
    notes: note.trim() || undefined,
  }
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

export function indexOfDefinition(
  definitions: CardDefinition[],
  { pos, text }: Pick<CardDefinition, 'pos' | 'text'>,
): number {
  const wanted = collapseLower(text)
  // Older cards keep the core sense apart from the part of speech that it belongs to.
  return definitions.findIndex(
    (other) =>
      (other.pos === pos || [other.pos, pos].includes(CORE_POS)) &&
      collapseLower(other.text) === wanted,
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
