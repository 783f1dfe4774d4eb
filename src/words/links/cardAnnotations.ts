import {
  addLinkWord,
  parseWordLinkGroups,
  removeLinkWord,
  setLinkWordNote,
} from '../../cards/back/linkGroups'
import {
  db,
  editCard,
  getWordNote,
  normalizeWord,
  saveWordNote,
  type WordLinkGroup,
} from '../../db/database'
import { linkTypeCatalog } from '../../db/words/linkTypes'
import type { StagedEdits } from './wordAnnotations'

/**
 * Saves a staged word's note, and makes the same changes to the copy of note and links that its card
 * has. What was written on the card itself stays.
 */
export async function saveNoteAndCard(stagedWordId: number, edits: StagedEdits): Promise<void> {
  const tables = [db.cards, db.stagedWords, db.wordNoteItems, db.settings]
  await db.transaction('rw', tables, async () => {
    const formerNote = await getWordNote(stagedWordId)
    if (edits.note !== undefined) await saveWordNote(stagedWordId, edits.note)
    const cardId = (await db.stagedWords.get(stagedWordId))?.cardId
    const card = cardId == null ? undefined : await db.cards.get(cardId)
    if (!card) return

    const { meta } = await linkTypeCatalog()
    let groups = parseWordLinkGroups(card.wordLinks)
    for (const { word, type } of edits.removals) {
      groups = removeLinkWord(groups, spellingIn(groups, word, type), type)
    }
    for (const { word, type } of edits.adds) {
      groups = addLinkWord(groups, spellingIn(groups, word, type), type, meta)
    }
    for (const { word, type, text } of edits.pairNotes) {
      groups = setLinkWordNote(groups, spellingIn(groups, word, type), type, text)
    }
    const note = mergeNote(card.notes ?? '', formerNote, edits.note ?? formerNote)
    await editCard(card.id, {
      wordLinks: groups.length > 0 ? JSON.stringify(groups) : undefined,
      notes: note || undefined,
    })
  })
}

/** The text on the card once the word's note has changed from `before` to `after`. */
export function mergeNote(onCard: string, before: string, after: string): string {
  const [card, former, next] = [onCard, before, after].map((text) => text.trim())
  if (former === next) return card!
  // Whole lines only, or a short note would be found within the words of a longer one.
  const lines = `\n${card}\n`
  if (former && lines.includes(`\n${former}\n`)) {
    return lines.replace(`\n${former}\n`, () => (next ? `\n${next}\n` : '\n')).trim()
  }
  return [card, next].filter(Boolean).join('\n')
}

/** A word as the card's group of this type spells it. */
function spellingIn(groups: WordLinkGroup[], word: string, type: string): string {
  const items = groups.find((group) => group.type === type)?.items ?? []
  return items.find((item) => normalizeWord(item.word) === normalizeWord(word))?.word ?? word
}
