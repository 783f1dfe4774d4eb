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
  /** That deck was missing here, or is a new one of the name. */
  isDeckBack: boolean
  /** The backup lacks the deck that the card is in here, or has a new one of the name. */
  isDeckGoneThere: boolean
}

const REMOVABLE_FIELDS = new Set<string>(
  CARD_CONTENT_FIELDS.filter((field) => field !== 'createdAt'),
)

/** What a record of the backup tells of a card, apart from its place. */
export function fieldsOf(entry: BackupCardEntry): Partial<Card> {
  return { ...textOf(entry), ...pickFields(entry, CARD_SCHEDULING_FIELDS) }
}

function textOf(entry: BackupCardEntry): Partial<Card> {
  return { ...pickFields(entry, CARD_CONTENT_FIELDS), ...(entry.front && { front: entry.front }) }
}

/**
 * A card as it is after both records of it; the device's own one when the backup adds nothing. The last
 * edit decides on the text, the last review on everything else, and on a text that was never edited.
 */
export function joinCard(card: Card, entry: BackupCardEntry, places: CardPlaces): Card {
  const lead = (entry.lastReviewAt ?? 0) - (card.lastReviewAt ?? 0)
  const isMoved = changesPlace(card, entry, lead, places)
  const isStudiedThere = lead === 0 && card.type === CardType.New && !!entry.type
  const isNewer = lead > 0 || isStudiedThere || (lead === 0 && isMoved)
  const editLead = (entry.editedAt ?? 0) - (card.editedAt ?? 0)
  if (!isNewer && !isMoved && editLead <= 0) return card

  const { isHidden, isHiddenThere, deckId } = places
  const joined = {
    ...(editLead > 0 ? withoutText(card) : card),
    ...((editLead > 0 || (editLead === 0 && isNewer)) && textOf(entry)),
    ...(isNewer && pickFields(entry, CARD_SCHEDULING_FIELDS)),
    ...(isMoved && { deckId }),
  }
  if (isMoved ? isHiddenThere : isHidden) return joined
  const { deletedAlone: _, ...shown } = joined
  const wasHidden = isNewer ? isHiddenThere : isHidden
  return wasHidden ? { ...shown, nextReviewAt: dueTimeOfHidden(shown) } : shown
}

/** Without what an edit may have removed. */
function withoutText(card: Card): Card {
  const lasting = Object.entries(card).filter(([field]) => !REMOVABLE_FIELDS.has(field))
  return Object.fromEntries(lasting) as unknown as Card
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
