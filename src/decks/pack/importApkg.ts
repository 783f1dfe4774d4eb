import {
  type Card,
  db,
  deleteUnnamedFiles,
  ensureImportDeckPath,
  findImportDeck,
  frontTextFromNoteFields,
  getCardsHiddenWithDeck,
  inImportQueue,
  type NewRecord,
  nextNewCardOrder,
  readImportedCardKeys,
  returnHiddenCards,
  UNSTUDIED,
  wasInFormerDeck,
} from '../../db/database'
import { collectMediaRefs, renameMedia } from '../../utils/markup/mediaNames'
import { createTimeSlicer } from '../../utils/yieldToMain'
import { throwIfAborted } from './cancellation'
import { renderApkgCard } from './cardTemplates'
import { openPackArchive } from './packArchive'
import { type ApkgCollection, readApkgCollection } from './packCollection'
import { type ApkgMediaMap, importApkgMedia, readMediaIndex, rewriteMediaRefs } from './packMedia'

export interface ImportProgress {
  stage: 'parsing' | 'importing' | 'done' | 'error' | 'cancelled'
  current: number
  total: number
}

export interface ImportedDeck {
  deckId: number
  cardsImported: number
}

/** An existing deck by its id, or "merged": one deck for the whole pack, named after it. */
export type ImportTarget = number | 'merged'

type CardContent = Pick<Card, 'guid' | 'front' | 'back' | 'templateCss' | 'word'>

/** The cards bound for one deck: an existing one by its id, or one to find or make by its path. */
interface DeckLoad {
  deck: number | string
  cards: CardContent[]
  /** Mastered cards that were hidden when their deck was deleted. */
  hiddenCards: Card[]
}

const IMPORT_BATCH_SIZE = 200

/**
 * Adds the cards of a pack that no earlier import brought in, to one deck when there is a target,
 * else to the pack's own decks. What was stored before a failure or an abort stays.
 */
export function importApkg(
  file: Blob,
  target?: ImportTarget | null,
  signal?: AbortSignal,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportedDeck[]> {
  return inImportQueue(() => addPack(file, target, signal, onProgress))
}

async function addPack(
  file: Blob,
  target?: ImportTarget | null,
  signal?: AbortSignal,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportedDeck[]> {
  throwIfAborted(signal)
  onProgress?.({ stage: 'parsing', current: 0, total: 0 })
  const archive = await openPackArchive(file)
  const collection = await readApkgCollection(archive, signal)
  const mediaIndex = await readMediaIndex(archive)
  const { loads, files } = await renderUnseenCards(
    collection,
    mediaIndex,
    typeof target === 'number' ? target : undefined,
    { seen: await readImportedCardKeys(), hidden: await getCardsHiddenWithDeck() },
    signal,
  )
  const addedFiles: string[] = []
  try {
    const newNames = await importApkgMedia(
      archive,
      mediaIndex,
      files,
      signal,
      (stored, current, total) => {
        addedFiles.push(...stored.flatMap(({ filename, isNew }) => (isNew ? filename : [])))
        onProgress?.({ stage: 'parsing', current, total })
      },
    )
    const bound = target === 'merged' ? mergeLoads(loads, file) : loads
    return await addCards(await leaveHidden(bound), newNames, signal, onProgress)
  } catch (error) {
    // The cards that would have named them are missing.
    await deleteUnnamedFiles(addedFiles)
    throw error
  }
}

async function addCards(
  loads: DeckLoad[],
  newNames: ReadonlyMap<string, string>,
  signal?: AbortSignal,
  onProgress?: (progress: ImportProgress) => void,
): Promise<ImportedDeck[]> {
  const countCards = ({ cards, hiddenCards }: DeckLoad) => cards.length + hiddenCards.length
  const total = loads.reduce((sum, load) => sum + countCards(load), 0)
  let current = 0
  onProgress?.({ stage: 'importing', current, total })

  await returnWithDecks(loads)
  const baseOrder = await nextNewCardOrder()
  const result: ImportedDeck[] = []
  for (const load of loads) {
    const { deck, cards, hiddenCards } = load
    throwIfAborted(signal)
    const deckId = typeof deck === 'number' ? deck : await ensureImportDeckPath(deck)
    current += hiddenCards.length
    for (let start = 0; start < cards.length; start += IMPORT_BATCH_SIZE) {
      throwIfAborted(signal)
      const batch = cards.slice(start, start + IMPORT_BATCH_SIZE)
      const records = batch.map((card, at) =>
        newImportedCard(withNewNames(card, newNames), deckId, baseOrder + current + at),
      )
      await db.transaction('rw', db.decks, db.cards, async () => {
        // Cards of a deck that was deleted meanwhile would be on no list.
        if (!(await db.decks.get(deckId))) throw new Error('牌组已被删除，其余卡片没有导入')
        await db.cards.bulkAdd(records)
      })
      current += batch.length
      onProgress?.({ stage: 'importing', current, total })
    }
    result.push({ deckId, cardsImported: countCards(load) })
  }
  return result
}

/** All at once: where an import was broken off, the next one would take their decks for kept ones. */
async function returnWithDecks(loads: DeckLoad[]): Promise<void> {
  const returning = loads.filter(({ hiddenCards }) => hiddenCards.length > 0)
  if (returning.length === 0) return
  await db.transaction('rw', db.decks, db.cards, async () => {
    for (const { deck, hiddenCards } of returning)
      await returnHiddenCards(hiddenCards, await ensureImportDeckPath(String(deck)))
  })
}

/** Hidden cards come back only together with their deck, or into a new one of its name. */
async function leaveHidden(loads: DeckLoad[]): Promise<DeckLoad[]> {
  const bound: DeckLoad[] = []
  for (const load of loads) {
    const { deck, cards } = load
    const stored = typeof deck === 'string' ? await findImportDeck(deck) : undefined
    const hiddenCards = load.hiddenCards.filter(
      (card) => typeof deck === 'string' && (!stored || wasInFormerDeck(card, stored)),
    )
    const isLeft = load.hiddenCards.length > 0 && cards.length + hiddenCards.length === 0
    if (!isLeft) bound.push({ ...load, hiddenCards })
  }
  return bound
}

/** The cards that an import would make of a pack. Stores nothing. */
export async function readPackCards(file: Blob): Promise<CardContent[]> {
  const archive = await openPackArchive(file)
  const collection = await readApkgCollection(archive)
  const mediaIndex = await readMediaIndex(archive)
  const { loads } = await renderUnseenCards(collection, mediaIndex, undefined, {
    seen: new Set(),
    hidden: new Map(),
  })
  return loads.flatMap(({ cards }) => cards)
}

function withNewNames(card: CardContent, newNames: ReadonlyMap<string, string>): CardContent {
  if (newNames.size === 0) return card
  const [front, back] = [card.front, card.back].map((side) => renameMedia(side, newNames))
  return { ...card, front: front!, back: back! }
}

/** Also lists the media files that the cards name. Decks without an unseen card are left out. */
async function renderUnseenCards(
  { decks, notes, notetypes }: ApkgCollection,
  mediaIndex: ApkgMediaMap,
  targetDeckId: number | undefined,
  { seen, hidden }: { seen: Set<string>; hidden: Map<string, Card> },
  signal?: AbortSignal,
): Promise<{ loads: DeckLoad[]; files: Set<string> }> {
  const pause = createTimeSlicer()
  const files = new Set<string>()
  const names = new Map(decks.map(({ id, name }) => [id, name]))
  const loads = new Map<number, DeckLoad>()
  const loadFor = (sourceDeckId: number) => {
    const key = targetDeckId ?? sourceDeckId
    const deck = targetDeckId ?? names.get(sourceDeckId)!
    const load = loads.get(key) ?? { deck, cards: [], hiddenCards: [] }
    loads.set(key, load)
    return load
  }
  if (targetDeckId !== undefined) loadFor(targetDeckId)
  for (const note of notes) {
    await pause()
    throwIfAborted(signal)
    const notetype = notetypes.get(note.mid)
    for (const { ord, did } of note.cards) {
      const guid = `${note.guid}#${ord}`
      if (targetDeckId === undefined && !names.has(did)) continue
      const hiddenCard = hidden.get(guid)
      // A damaged pack may name a card twice.
      hidden.delete(guid)
      if (hiddenCard) loadFor(did).hiddenCards.push(hiddenCard)
      if (seen.has(guid)) continue
      const { cards } = loadFor(did)
      const rendered = renderApkgCard(notetype, note.fields, ord)
      if (!rendered.front || !rendered.back) continue
      const word = frontTextFromNoteFields(notetype?.fields, note.fields, rendered.shownFields)
      seen.add(guid)
      const front = rewriteMediaRefs(rendered.front, mediaIndex)
      const back = rewriteMediaRefs(rendered.back, mediaIndex)
      for (const name of collectMediaRefs([{ front, back }])) files.add(name)
      cards.push({
        guid,
        front,
        back,
        templateCss: rendered.css,
        ...(word && { word }),
      })
    }
  }
  const order = targetDeckId === undefined ? decks.map(({ id }) => id) : [targetDeckId]
  return { loads: order.flatMap((key) => loads.get(key) ?? []), files }
}

/** The deck is named after the one that the pack's decks lie in, else after the file. */
function mergeLoads(loads: DeckLoad[], file: Blob): DeckLoad[] {
  const cards = loads.flatMap((load) => load.cards)
  const hiddenCards = loads.flatMap((load) => load.hiddenCards)
  if (cards.length + hiddenCards.length === 0) return []
  const [root, ...others] = new Set(loads.map(({ deck }) => String(deck).split('::')[0]!))
  const filename = file instanceof File ? file.name.replace(/\.apkg$/i, '') : ''
  const deck = others.length > 0 && filename ? filename : root!
  return [{ deck, cards, hiddenCards }]
}

function newImportedCard(
  content: CardContent,
  deckId: number,
  randomOrder: number,
): NewRecord<Card> {
  return { ...content, ...UNSTUDIED, deckId, randomOrder, createdAt: Date.now() }
}
