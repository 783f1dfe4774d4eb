/*
 * Reads the word links stored with a card and edits them as plain values. Text from storage enters
 * through the parser, which drops damaged parts; the other functions take a list of groups and
 * return the result without changing what they were given. Adding, removing and noting share one
 * helper that replaces the items of a type. No function here saves anything, so the caller has to
 * keep the returned list.
 */
import type { WordLinkGroup } from '../../db/schema'
import { type LinkTypeMeta, linkTypeMetaOf, safeLinkColors } from '../../db/words/linkTypes'
import { pairKeyString } from '../../db/words/pairNotes'
import { parseJson } from '../../utils/json'

type LinkItem = WordLinkGroup['items'][number]

/** Reads a card's stored links; whatever is no whole group or item is left out. */
export function parseWordLinkGroups(stored: string | null | undefined): WordLinkGroup[] {
  const groups = parseJson(stored)
  if (!Array.isArray(groups)) return []
  return groups.flatMap((group: Partial<WordLinkGroup> | null) => {
    // Destructuring null would throw, hence the empty object; its missing type then drops the
    // group.
    const { type, label, fg, bg, items } = group ?? {}
    // Only the label may be empty.
    if (!isFilled(type) || typeof label !== 'string' || !isFilled(fg) || !isFilled(bg)) return []
    const linked = Array.isArray(items) ? items.filter((item) => isFilled(item?.word)) : []
    if (!linked.length) return []
    // Rebuilding each item drops unknown fields and notes that aren't text.
    return [{ type, label, ...safeLinkColors(fg, bg), items: linked.map(toItem) }]
  })
}

/** Links a word; the first one of its type makes a new group. */
export function addLinkWord(
  groups: WordLinkGroup[],
  word: string,
  type: string,
  meta: Record<string, LinkTypeMeta>,
): WordLinkGroup[] {
  const group = groups.find((other) => other.type === type)
  if (!group) return [...groups, { type, ...linkTypeMetaOf(meta, type), items: [{ word }] }]
  // The same list comes back, and an existing note on the word stays.
  if (group.items.some((item) => item.word === word)) return groups
  return withItems(groups, type, (items) => [...items, { word }])
}

export function removeLinkWord(
  groups: WordLinkGroup[],
  word: string,
  type: string,
): WordLinkGroup[] {
  // Taking out the last word of a group removes the group too, so no empty one is left behind.
  return withItems(groups, type, (items) => items.filter((item) => item.word !== word)).filter(
    ({ items }) => items.length,
  )
}

export function setLinkWordNote(
  groups: WordLinkGroup[],
  word: string,
  type: string,
  note: string,
): WordLinkGroup[] {
  // A word that isn't linked is not added; the items stay as they were.
  return withItems(groups, type, (items) =>
    items.map((item) => (item.word === word ? toItem({ word, note }) : item)),
  )
}

export function removeLinkGroup(groups: WordLinkGroup[], type: string): WordLinkGroup[] {
  return groups.filter((group) => group.type !== type)
}

/** The notes on a card's links, by pair key. */
export function collectLinkNotes(groups: WordLinkGroup[], word: string): Map<string, string> {
  const notes = new Map<string, string>()
  for (const { type, items } of groups) {
    for (const item of items) {
      // Should two links share a key, the later note replaces the earlier one.
      if (item.note) notes.set(pairKeyString(word, item.word, type), item.note)
    }
  }
  return notes
}

function withItems(
  groups: WordLinkGroup[],
  type: string,
  change: (items: LinkItem[]) => LinkItem[],
): WordLinkGroup[] {
  // Groups of other types are passed on as the same objects, not copied.
  return groups.map((group) =>
    group.type === type ? { ...group, items: change(group.items) } : group,
  )
}

/** A blank note is none. */
function toItem({ word, note }: LinkItem): LinkItem {
  // Trimming only decides whether there is a note: " quick " is kept with its spaces, while "  "
  // removes the field.
  return typeof note === 'string' && note.trim() ? { word, note } : { word }
}

function isFilled(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
