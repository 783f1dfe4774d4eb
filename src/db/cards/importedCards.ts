import { db } from '../schema'

/** What tells that a pack's card is here already: its note's guid, "#" and its ordinal. */
export async function readImportedCardKeys(): Promise<Set<string>> {
  const guids = (await db.cards.where('guid').above('').keys()).map(String)
  // Early imports stored the bare guid, for a note's first card.
  return new Set(guids.flatMap((guid) => (guid.includes('#') ? guid : [guid, `${guid}#0`])))
}
