import { cardifiedKey } from '../../db/database'
import { isRecord, textOrEmpty } from '../../utils/json'
import { readCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { DAY_MS } from '../../utils/time/days'

/** A sense with the examples that the user gave it; what is missing is empty. */
export interface ChosenSense {
  pos: string
  text: string
  exampleEn: string
  exampleZh: string
}

export interface DraftSense extends ChosenSense {
  /** Written by the user, not taken from the dictionary. */
  custom: boolean
}

/** What the user has chosen and typed for one word so far. */
export interface CardifyDraft<Sense = DraftSense> {
  /** The senses for the card, in the order in which they were chosen. */
  basket: Sense[]
  /** The user's own senses, chosen or not. */
  customItems: Sense[]
  /** The own sense that is being typed. */
  customPos: string
  customText: string
}

const DRAFTS_KEY = 'cardify_drafts_v1'
const DRAFT_VERSION = 1
export const CARDIFY_DRAFT_MAX_AGE_MS = 30 * DAY_MS

/** Staged words of the same text and book share one draft. */
export function loadCardifyDraft(bookTitle: string, word: string): CardifyDraft | null {
  const stored = readCardifyDrafts()[cardifiedKey(bookTitle, word)]
  if (!isRecord(stored) || stored.v !== DRAFT_VERSION) return null
  const { basket, customItems, customPos, customText } = stored
  if (!Array.isArray(basket) || !Array.isArray(customItems)) return null
  return {
    basket: basket.filter(isRecord).map(draftSenseOf),
    customItems: customItems.filter(isRecord).map(draftSenseOf),
    customPos: textOrEmpty(customPos),
    customText: textOrEmpty(customText),
  }
}

/** An empty draft removes the stored one. */
export function saveCardifyDraft(bookTitle: string, word: string, draft: CardifyDraft): void {
  if (isEmptyDraft(draft)) {
    deleteCardifyDraft(bookTitle, word)
    return
  }
  writeCachedJson(DRAFTS_KEY, {
    ...readCardifyDrafts(),
    [cardifiedKey(bookTitle, word)]: {
      v: DRAFT_VERSION,
      updatedAt: Date.now(),
      customPos: draft.customPos,
      customText: draft.customText,
      basket: draft.basket.map(draftSenseOf),
      customItems: draft.customItems.map(draftSenseOf),
    },
  })
}

export function deleteCardifyDraft(bookTitle: string, word: string): void {
  keepDrafts((key) => key !== cardifiedKey(bookTitle, word))
}

export function pruneCardifyDrafts(now = Date.now()): void {
  keepDrafts((_, draft) => {
    const updatedAt = isRecord(draft) && draft.updatedAt
    return typeof updatedAt === 'number' && now - updatedAt <= CARDIFY_DRAFT_MAX_AGE_MS
  })
}

export function isEmptyDraft({ basket, customItems, customText }: CardifyDraft): boolean {
  return basket.length === 0 && customItems.length === 0 && !customText.trim()
}

function readCardifyDrafts(): Record<string, unknown> {
  const drafts = readCachedJson(DRAFTS_KEY)
  return isRecord(drafts) ? drafts : {}
}

function keepDrafts(isKept: (key: string, draft: unknown) => boolean): void {
  const drafts = Object.entries(readCardifyDrafts())
  const kept = drafts.filter(([key, draft]) => isKept(key, draft))
  if (kept.length < drafts.length) writeCachedJson(DRAFTS_KEY, Object.fromEntries(kept))
}

function draftSenseOf(sense: Partial<Record<keyof DraftSense, unknown>>): DraftSense {
  return {
    pos: textOrEmpty(sense.pos),
    text: textOrEmpty(sense.text),
    exampleEn: textOrEmpty(sense.exampleEn),
    exampleZh: textOrEmpty(sense.exampleZh),
    custom: sense.custom === true,
  }
}
