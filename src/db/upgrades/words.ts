/*
 * Rewrites staged words, their notes and their links in place, each step inside the upgrade
 * transaction that Dexie hands over. `moveLinksAndNotes` copies records kept by a word's text into
 * tables kept by staged word id. `findLinkTargets` then fills in `toId` on those link items and
 * `removeInlineTags` strips the copied notes, so both must run after the move, as their version
 * numbers 36, 38 and 40 ensure.
 */
import type { Transaction } from 'dexie'
import { textOrEmpty } from '../../utils/json'
import type { NewRecord, StagedWord, WordLinkItem, WordNoteItem } from '../records'

interface FormerLink {
  word: string
  linkedWord: string
  type: string
  createdAt: number
}

interface FormerNote {
  word: string
  content: string
  updatedAt: number
}

/** The looked-up senses and the sentence move to fields of their own; the old fields stay. */
export async function splitMeanings(transaction: Transaction): Promise<void> {
  await stagedWords(transaction)
    .toCollection()
    .modify((word) => {
      word.pos = ''
      word.definition = textOrEmpty(word.meaning)
      word.exampleSentence = textOrEmpty(word.contextSentence)
    })
}

export async function dropStatus(transaction: Transaction): Promise<void> {
  await stagedWords(transaction)
    .toCollection()
    .modify((word: StagedWord & { status?: unknown }) => {
      // `modify` stores the object as the callback leaves it, so the property vanishes from the
      // record.
      delete word.status
    })
}

/** Links and notes belonged to a word's text; now every staged word has its own. */
export async function moveLinksAndNotes(transaction: Transaction): Promise<void> {
  const words = await stagedWords(transaction).toArray()
  if (!words.length) return

  const formerNotes = await transaction.table<FormerNote, string>('wordNotes').toArray()
  const noteByWord = new Map(formerNotes.map((note) => [note.word, note]))
  const notes: WordNoteItem[] = []
  // Words staged twice with the same text each get a copy of the note; a note whose word is no
  // longer staged is not copied.
  for (const { id, word } of words) {
    const note = noteByWord.get(word)
    if (note) notes.push({ stagedWordId: id, content: note.content, updatedAt: note.updatedAt })
  }
  await transaction.table<WordNoteItem, number>('wordNoteItems').bulkAdd(notes)

  const linksByWord = new Map<string, { other: string; link: FormerLink }[]>()
  const remember = (word: string, other: string, link: FormerLink) => {
    const links = linksByWord.get(word)
    if (links) links.push({ other, link })
    else linksByWord.set(word, [{ other, link }])
  }
  await transaction.table<FormerLink, number>('wordLinks').each((link) => {
    remember(link.word, link.linkedWord, link)
    // Either end must find the link, but one from a word to itself is remembered once.
    if (link.linkedWord !== link.word) remember(link.linkedWord, link.word, link)
  })
  const items: NewRecord<WordLinkItem>[] = []
  for (const { id, word } of words) {
    const seen = new Set<string>()
    for (const { other, link } of linksByWord.get(word) ?? []) {
      // "run" to "dash" and "dash" to "run" of one type both give "run" the key of "dash", so the
      // first one read wins, with its `createdAt`.
      const key = `${other}::${link.type}`
      if (seen.has(key)) continue
      seen.add(key)
      const { type, createdAt } = link
      items.push({ stagedWordId: id, linkedWord: other, type, createdAt })
    }
  }
  await transaction
    .table<WordLinkItem, number, NewRecord<WordLinkItem>>('wordLinkItems')
    .bulkAdd(items)
}

/** A link points to the newest staged word of its text. */
export async function findLinkTargets(transaction: Transaction): Promise<void> {
  const links = transaction.table<WordLinkItem, number>('wordLinkItems')
  if (!(await links.count())) return
  const words = await stagedWords(transaction).toArray()
  // Newest first, so that the first id met for a text is the one to keep; a word without a time
  // counts as oldest.
  words.sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))
  const newest = new Map<string, number>()
  for (const { word, id } of words) {
    if (!newest.has(word)) newest.set(word, id)
  }
  // A target already set stays, and a link to a text that nobody staged is left without one.
  await links
    .filter(({ toId, linkedWord }) => toId == null && newest.has(linkedWord))
    .modify((link) => {
      link.toId = newest.get(link.linkedWord)
    })
}

export async function removeInlineTags(transaction: Transaction): Promise<void> {
  await transaction
    .table<WordNoteItem, number>('wordNoteItems')
    .toCollection()
    .modify((note) => {
      note.content = stripTags(textOrEmpty(note.content))
    })
}

/** Removes "#tag" and "#(tag with spaces)", each with one white space beside it. */
function stripTags(text: string): string {
  let stripped = text
  const tags = [...text.matchAll(/#\([^)]+\)|#[^\p{White_Space}#()]+/gu)]
  // Back to front, so that the indexes of earlier tags still hold: "see #a #b now" becomes "see #a
  // now", then "see now".
  for (const { index, 0: tag } of tags.reverse()) {
    let start = index
    let end = index + tag.length
    // The space behind a tag goes only if there is none before it, so the words around it stay
    // apart.
    if (isWhiteSpace(stripped[start - 1])) start--
    else if (isWhiteSpace(stripped[end])) end++
    stripped = stripped.slice(0, start) + stripped.slice(end)
  }
  return stripped
}

function isWhiteSpace(character: string | undefined): boolean {
  return character !== undefined && /\p{White_Space}/u.test(character)
}

function stagedWords(transaction: Transaction) {
  return transaction.table<StagedWord, number>('stagedWords')
}
