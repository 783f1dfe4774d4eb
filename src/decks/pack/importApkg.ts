import {
  type Card,
  db,
  ensureImportDeckPath,
  frontTextFromNoteFields,
  type NewRecord,
  nextNewCardOrder,
  readImportedCardKeys,
  UNSTUDIED,
  writeSetting,
} from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { throwIfAborted } from './cancellation'
import { renderApkgCard } from './cardTemplates'
import { openPackArchive } from './packArchive'
import { type ApkgCollection, readApkgCollection } from './packCollection'
import { type ApkgMediaMap, importApkgMedia, rewriteMediaRefs } from './packMedia'

export interface ImportProgress {
  stage: 'parsing' | 'importing' | 'done' | 'error' | 'cancelled'
  current: number
  total: number
}

export interface ImportedDeck {
  deckId: number
  cardsImported: number
}

type CardContent = Pick<Card, 'guid' | 'front' | 'back' | 'templateCss' | 'word'>

/** The cards bound for one deck: an existing one by its id, or one to find or make by its path. */
interface DeckLoad {
  deck: number | string
  cards: CardContent[]
}

const IMPORT_BATCH_SIZE = 200

/**
 * Adds the cards of a pack that no earlier import brought in, to the pack's own decks or to one
 * target deck. What was stored before a failure or an abort stays.
 */
export async function importApkg(
  file: Blob,
  targetDeckId?: number | null,
  signal?: AbortSignal,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportedDeck[]> {
  onProgress?.({ stage: 'parsing', current: 0, total: 0 })
  const archive = await openPackArchive(file)
  // Before the media, so that a pack with a damaged collection leaves nothing behind.
  const collection = await readApkgCollection(archive, signal)
  const mediaMap = await importApkgMedia(archive, signal, (current, total) =>
    onProgress?.({ stage: 'parsing', current, total }),
  )
  if (Object.keys(mediaMap).length > 0)
    await writeSetting(SETTINGS.packMediaMap, JSON.stringify(mediaMap))

  const loads = await renderUnseenCards(collection, mediaMap, targetDeckId ?? undefined, signal)
  const total = loads.reduce((sum, { cards }) => sum + cards.length, 0)
  let current = 0
  onProgress?.({ stage: 'importing', current, total })

  const baseOrder = await nextNewCardOrder()
  const result: ImportedDeck[] = []
  for (const { deck, cards } of loads) {
    throwIfAborted(signal)
    const deckId = typeof deck === 'number' ? deck : await ensureImportDeckPath(deck)
    for (let start = 0; start < cards.length; start += IMPORT_BATCH_SIZE) {
      throwIfAborted(signal)
      const batch = cards.slice(start, start + IMPORT_BATCH_SIZE)
      await db.cards.bulkAdd(
        batch.map((card, at) => newImportedCard(card, deckId, baseOrder + current + at)),
      )
      current += batch.length
      onProgress?.({ stage: 'importing', current, total })
    }
    result.push({ deckId, cardsImported: cards.length })
  }
  return result
}

/** Decks without an unseen card are left out; a target deck is always there. */
async function renderUnseenCards(
  { decks, notes, notetypes }: ApkgCollection,
  mediaMap: ApkgMediaMap,
  targetDeckId: number | undefined,
  signal?: AbortSignal,
): Promise<DeckLoad[]> {
  const seen = await readImportedCardKeys()
  const pause = createTimeSlicer()
  const target: CardContent[] = []
  const bySourceDeck = new Map<number, CardContent[]>()
  for (const note of notes) {
    await pause()
    throwIfAborted(signal)
    const notetype = notetypes.get(note.mid)
    for (const { ord, did } of note.cards) {
      const guid = `${note.guid}#${ord}`
      if (seen.has(guid)) continue
      const cards = targetDeckId === undefined ? (bySourceDeck.get(did) ?? []) : target
      bySourceDeck.set(did, cards)
      const rendered = renderApkgCard(notetype, note.fields, ord)
      if (!rendered.front || !rendered.back) continue
      const word = frontTextFromNoteFields(notetype?.fields, note.fields)
      seen.add(guid)
      cards.push({
        guid,
        front: rewriteMediaRefs(rendered.front, mediaMap),
        back: rewriteMediaRefs(rendered.back, mediaMap),
        templateCss: rendered.css,
        ...(word && { word }),
      })
    }
  }
  if (targetDeckId !== undefined) return [{ deck: targetDeckId, cards: target }]
  return decks.flatMap(({ id, name }) => {
    const cards = bySourceDeck.get(id)
    return cards ? [{ deck: name, cards }] : []
  })
}

function newImportedCard(
  content: CardContent,
  deckId: number,
  randomOrder: number,
): NewRecord<Card> {
  return { ...content, ...UNSTUDIED, deckId, randomOrder, createdAt: Date.now() }
}
