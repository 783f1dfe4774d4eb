import {
  addWordLink,
  emptyLinks,
  getWordLinks,
  getWordNote,
  getWordPairNotesMap,
  normalizeWord,
  pairKeyString,
  removeIncomingWordLinks,
  removeWordLink,
  type StagedWord,
  saveWordPairNote,
  type WordLinksByType,
} from '../../db/database'
import { addStagedWordFromDictionary } from '../../dictionary/senseCandidates'
import { saveNoteAndCard } from './cardAnnotations'

/** What the user has attached to a staged word. */
interface WordAnnotations {
  note: string
  links: WordLinksByType
  /** By `pairKeyString`. */
  pairNotes: ReadonlyMap<string, string>
}

interface Link {
  word: string
  type: string
}

/** Edits that wait for the save button. Removals apply before adds. */
export interface StagedEdits {
  removals: Link[]
  /** A dictionary word has no target until it is saved. */
  adds: (Link & { toId: number | null })[]
  pairNotes: (Link & { text: string })[]
  /** Absent while the user has not typed. */
  note?: string
}

type OwnWord = Pick<StagedWord, 'id' | 'word'>

export const NO_ANNOTATIONS: WordAnnotations = {
  note: '',
  links: emptyLinks(),
  pairNotes: new Map(),
}
export const NO_EDITS: StagedEdits = { removals: [], adds: [], pairNotes: [] }

export async function readAnnotations({ id, word }: OwnWord): Promise<WordAnnotations> {
  const [note, links] = await Promise.all([getWordNote(id), getWordLinks(id)])
  const pairs = Object.entries(links).flatMap(([type, linked]) =>
    linked.map((link) => ({ a: word, b: link.word, type })),
  )
  return { note, links, pairNotes: await getWordPairNotesMap(pairs) }
}

/** The annotations as they will be once the edits are saved. */
export function applyEdits(
  stored: WordAnnotations,
  edits: StagedEdits,
  selfWord: string,
): WordAnnotations {
  const links = Object.assign(emptyLinks(), stored.links)
  const pairNotes = new Map(stored.pairNotes)
  for (const { word, type } of edits.removals) {
    links[type] = (links[type] ?? []).filter((link) => !isSameWord(link.word, word))
    pairNotes.delete(pairKeyString(selfWord, word, type))
  }
  for (const { word, type, toId } of edits.adds) {
    links[type] = [...(links[type] ?? []), { word, toId }]
  }
  for (const { word, type, text } of edits.pairNotes) {
    const key = pairKeyString(selfWord, word, type)
    if (text.trim()) pairNotes.set(key, text)
    else pairNotes.delete(key)
  }
  return { note: edits.note ?? stored.note, links, pairNotes }
}

/** Differs as soon as there is something to save. */
export function annotationsKey({ note, links, pairNotes }: WordAnnotations): string {
  const linked = Object.entries(links).filter(([, refs]) => refs.length > 0)
  return JSON.stringify([note.trim(), linked, [...pairNotes]])
}

export function hasLink(links: WordLinksByType, { word, type }: Link): boolean {
  return links[type]?.some((link) => isSameWord(link.word, word)) ?? false
}

export function stageRemoval(edits: StagedEdits, link: Link): StagedEdits {
  const others = dropEdits(edits, (edit) => isSameLink(edit, link))
  return { ...others, removals: [...others.removals, link] }
}

export function stagePairNote(edits: StagedEdits, link: Link, text: string): StagedEdits {
  const others = edits.pairNotes.filter((edit) => !isSameLink(edit, link))
  return { ...edits, pairNotes: [...others, { ...link, text }] }
}

export function dropEdits(edits: StagedEdits, matches: (edit: Link) => boolean): StagedEdits {
  const keep = <Edit extends Link>(list: Edit[]) => list.filter((edit) => !matches(edit))
  return {
    ...edits,
    removals: keep(edits.removals),
    adds: keep(edits.adds),
    pairNotes: keep(edits.pairNotes),
  }
}

/**
 * Writes the edits and returns the words that the dictionary lacks, which are not linked. The
 * dictionary rules out one transaction, so every step is safe to repeat after a failure.
 */
export async function saveEdits(self: OwnWord, edits: StagedEdits): Promise<string[]> {
  for (const { word, type } of edits.removals) {
    await removeWordLink(self.id, word, type)
    await removeIncomingWordLinks(self.id, word, type)
  }
  const skipped: Link[] = []
  for (const add of edits.adds) {
    const toId = add.toId ?? (await addStagedWordFromDictionary(add.word))
    if (toId === null) skipped.push(add)
    else await addWordLink(self.id, add.word, add.type, toId)
  }
  const linked = dropEdits(edits, (edit) => skipped.some((add) => isSameLink(add, edit)))
  for (const { word, type, text } of linked.pairNotes) {
    await saveWordPairNote(self.word, word, type, text)
  }
  await saveNoteAndCard(self.id, linked)
  return [...new Set(skipped.map(({ word }) => word))]
}

function isSameLink(a: Link, b: Link): boolean {
  return a.type === b.type && isSameWord(a.word, b.word)
}

function isSameWord(a: string, b: string): boolean {
  return normalizeWord(a) === normalizeWord(b)
}
