import { type Card, CardType, dueTimeOfHidden } from '../../../db/database'
import {
  type BackupCardEntry,
  CARD_CONTENT_FIELDS,
  CARD_SCHEDULING_FIELDS,
  pickFields,
} from '../backupFormat'

/** Where the two devices have a card. */
interface CardPlaces {
  isHidden: boolean
  isHiddenThere: boolean
  /** The deck here for the one that the backup has it in. */
  deckId: number
  /** That deck was missing here. */
  isDeckBack: boolean
  /** The backup lacks the deck that the card is in here. */
  isDeckGoneThere: boolean
}

const CARRIED_FIELDS = [...CARD_CONTENT_FIELDS, ...CARD_SCHEDULING_FIELDS]

/** What a record of the backup tells of a card, apart from its place. */
export function fieldsOf(entry: BackupCardEntry): Partial<Card> {
  return { ...pickFields(entry, CARRIED_FIELDS), ...(entry.front && { front: entry.front }) }
}

/** A card as it is after both records of it; the device's own one when the backup adds nothing. */
export function joinCard(card: Card, entry: BackupCardEntry, places: CardPlaces): Card {
  const lead = (entry.lastReviewAt ?? 0) - (card.lastReviewAt ?? 0)
  const isMoved = changesPlace(card, entry, lead, places)
  const isStudiedThere = lead === 0 && card.type === CardType.New && !!entry.type
  const isNewer = lead > 0 || isStudiedThere || (lead === 0 && isMoved)
  if (!isNewer && !isMoved) return card

  const { isHidden, isHiddenThere, deckId } = places
  const joined = { ...card, ...(isNewer && fieldsOf(entry)), ...(isMoved && { deckId }) }
  if (isMoved ? isHiddenThere : isHidden) return joined
  const { deletedAlone: _, ...shown } = joined
  const wasHidden = isNewer ? isHiddenThere : isHidden
  return wasHidden ? { ...shown, nextReviewAt: dueTimeOfHidden(shown) } : shown
}

/**
 * A card stays in the deck where the user has it, unless the later record hides it or shows it again. A
 * card that was hidden together with its deck comes back with it, and hides none where the deck is kept.
 */
function changesPlace(
  card: Card,
  entry: BackupCardEntry,
  lead: number,
  { isHidden, isHiddenThere, isDeckBack, isDeckGoneThere }: CardPlaces,
): boolean {
  if (isHidden === isHiddenThere) return false
  // Hiding changes no time, so it counts as later than the last review that both records know.
  if (isHiddenThere) return lead >= 0 && (!isDeckGoneThere || entry.deletedAlone === true)
  return lead > 0 || (isDeckBack && !card.deletedAlone)
}
