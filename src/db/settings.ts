import { parseJson } from '../utils/json'
import {
  type CardBackSection,
  normalizeHiddenSections,
  normalizeSectionOrder,
} from './cards/cardSections'
import { db } from './schema'

/** The text stored under a key, or null when nothing is. */
export async function getSetting(key: string): Promise<string | null> {
  return (await db.settings.get(key))?.value ?? null
}

/** Like `getSetting` for each key, in one transaction. */
export async function getSettings(keys: string[]): Promise<(string | null)[]> {
  return (await db.settings.bulkGet(keys)).map((entry) => entry?.value ?? null)
}

export async function setSetting(key: string, value: string): Promise<void> {
  await db.settings.put({ key, value })
}

export async function getSelectedDeckId(): Promise<number | null> {
  const value = await getSetting('selected_deck_id')
  return value ? Number(value) : null
}

export function setSelectedDeckId(id: number | null): Promise<void> {
  return setSetting('selected_deck_id', idText(id))
}

/** The wordbook that studying is narrowed to, or null for all books. */
export async function getActiveWordbookId(): Promise<number | null> {
  const id = Number(await getSetting('active_wordbook_id'))
  return Number.isFinite(id) && id > 0 ? id : null
}

export function setActiveWordbookId(id: number | null): Promise<void> {
  return setSetting('active_wordbook_id', idText(id))
}

/** The user's order of books for new cards, as ids of their root decks. */
export async function getNewCardDeckOrder(): Promise<number[]> {
  return deckIdList(await getJsonSetting('new_card_deck_order'))
}

export function setNewCardDeckOrder(deckIds: number[]): Promise<void> {
  return setSetting('new_card_deck_order', JSON.stringify(deckIdList(deckIds)))
}

/** Days after which a trashed book is removed for good; 0 for never. */
export async function getTrashRetentionDays(): Promise<0 | 7 | 30> {
  const days = Number((await getSetting('book_trash_retention_days')) ?? 30)
  return days === 0 || days === 7 ? days : 30
}

export function setTrashRetentionDays(days: number): Promise<void> {
  return setSetting('book_trash_retention_days', String(days))
}

export async function getCardBackSectionOrder(): Promise<CardBackSection[]> {
  return normalizeSectionOrder(await getJsonSetting('card_back_section_order'))
}

export function setCardBackSectionOrder(order: CardBackSection[]): Promise<void> {
  return setSetting('card_back_section_order', JSON.stringify(normalizeSectionOrder(order)))
}

export async function getCardBackHiddenSections(): Promise<CardBackSection[]> {
  return normalizeHiddenSections(await getJsonSetting('card_back_section_hidden'))
}

export function setCardBackHiddenSections(hidden: CardBackSection[]): Promise<void> {
  return setSetting('card_back_section_hidden', JSON.stringify(normalizeHiddenSections(hidden)))
}

async function getJsonSetting(key: string): Promise<unknown> {
  return parseJson(await getSetting(key))
}

function deckIdList(value: unknown): number[] {
  return Array.isArray(value) ? [...new Set(value.filter(Number.isInteger))] : []
}

function idText(id: number | null): string {
  return id === null ? '' : String(id)
}
