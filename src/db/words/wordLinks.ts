import type { Table } from 'dexie'
import { db } from '../schema'
import { cascadeDeletePairNote } from './pairNotes'
import { getStagedWordTexts, normalizeWord } from './stagedWords'

export interface LinkedWordRef {
  word: string
  /** The staged word that is linked, when there is one. */
  toId: number | null
}

/** A word's links by link type. */
export type WordLinksByType = Record<string, LinkedWordRef[]>

/** What a link's removal may change. */
const linkTables = [db.wordLinkItems, db.stagedWords, db.wordPairNotes]

/** Without prototype, since a backup may name a link type "constructor". */
export function emptyLinks(): WordLinksByType {
  return Object.create(null)
}

/** Links a staged word to another word; a link that exists is not added again. */
export async function addWordLink(
  stagedWordId: number,
  linkedWord: string,
  type: string,
  toId: number | null = null,
): Promise<void> {
  const word = normalizeWord(linkedWord)
  if (!word) return
  await db.transaction('rw', db.wordLinkItems, async () => {
    const known = await linksFrom(stagedWordId, type)
      .filter((link) => link.linkedWord === word && (link.toId ?? null) === toId)
      .count()
    if (known) return
    const link = { stagedWordId, linkedWord: word, type, toId, createdAt: Date.now() }
    await db.wordLinkItems.add(link)
  })
}

/** Removes a word's own links to another one; with a target given, only those to it. */
export async function removeWordLink(
  stagedWordId: number,
  linkedWord: string,
  type: string,
  toId?: number | null,
): Promise<void> {
  const word = normalizeWord(linkedWord)
  if (!word) return
  await db.transaction('rw', linkTables, async () => {
    await linksFrom(stagedWordId, type)
      .filter((link) => link.linkedWord === word)
      .filter((link) => toId === undefined || (link.toId ?? null) === toId)
      .delete()
    const owner = await db.stagedWords.get(stagedWordId)
    if (owner) await cascadeDeletePairNote(owner.word, word, type)
  })
}

/** Removes the links that other staged words with this text have to a word. */
export async function removeIncomingWordLinks(
  stagedWordId: number,
  linkedWord: string,
  type: string,
): Promise<void> {
  const word = normalizeWord(linkedWord)
  if (!word) return
  await db.transaction('rw', linkTables, async () => {
    const incoming = await db.wordLinkItems
      .where('toId')
      .equals(stagedWordId)
      .filter((link) => link.type === type)
      .toArray()
    if (!incoming.length) return
    const sources = await db.stagedWords.bulkGet(incoming.map((link) => link.stagedWordId))
    const removed = incoming.filter((_, i) => normalizeWord(sources[i]?.word ?? '') === word)
    await db.wordLinkItems.bulkDelete(removed.map(({ id }) => id))
    const target = await db.stagedWords.get(stagedWordId)
    if (target) await cascadeDeletePairNote(word, target.word, type)
  })
}

export async function getWordLinks(stagedWordId: number): Promise<WordLinksByType> {
  return (await getWordLinksMap([stagedWordId])).get(stagedWordId) ?? emptyLinks()
}

/** The links of many words, each shown at both of its ends. */
export async function getWordLinksMap(
  stagedWordIds: number[],
): Promise<Map<number, WordLinksByType>> {
  const ids = distinctIds(stagedWordIds)
  const links = new Map(ids.map((id) => [id, emptyLinks()]))
  if (!ids.length) return links
  const [outgoing, incoming] = await Promise.all([
    recordsOfWords(db.wordLinkItems, 'stagedWordId', ids),
    recordsOfWords(db.wordLinkItems, 'toId', ids),
  ])
  const spelledOut = await getStagedWordTexts([
    ...outgoing.flatMap(({ toId }) => toId ?? []),
    ...incoming.map(({ stagedWordId }) => stagedWordId),
  ])
  for (const { stagedWordId, linkedWord, type, toId = null } of outgoing) {
    // The link itself has the word in lower case.
    const word = (toId !== null && spelledOut.get(toId)) || linkedWord
    addRef(links.get(stagedWordId)!, type, { word, toId })
  }
  for (const { stagedWordId, toId, type } of incoming) {
    const word = spelledOut.get(stagedWordId)
    // A link that outlived its word would show this word as linked to itself.
    if (word !== undefined) addRef(links.get(toId!)!, type, { word, toId: stagedWordId })
  }
  return links
}

/** The ids that can be keys, each once. */
export function distinctIds(ids: number[]): number[] {
  return [...new Set(ids)].filter((id) => Number.isInteger(id) && id > 0)
}

/**
 * The records whose `field` names one of these staged words. Reads one stretch of the index, since
 * words shown together lie close and a request for each takes longer.
 */
export async function recordsOfWords<Item>(
  table: Pick<Table<Item>, 'where'>,
  field: keyof Item & string,
  wordIds: number[],
): Promise<Item[]> {
  if (!wordIds.length) return []
  const ids = wordIds.toSorted((a, b) => a - b)
  const wanted = new Set<unknown>(ids)
  const near = await table.where(field).between(ids[0], ids.at(-1), true, true).toArray()
  return near.filter((item) => wanted.has(item[field]))
}

function linksFrom(stagedWordId: number, type: string) {
  return db.wordLinkItems.where('[stagedWordId+type]').equals([stagedWordId, type])
}

function addRef(links: WordLinksByType, type: string, ref: LinkedWordRef): void {
  links[type] ??= []
  const isKnown = links[type].some(({ word, toId }) => word === ref.word && toId === ref.toId)
  if (!isKnown) links[type].push(ref)
}
