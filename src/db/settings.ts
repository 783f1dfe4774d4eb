import type { CardBackSection } from './cards/cardSections'
import { db } from './schema'
import { SETTINGS, type Setting } from './settingKeys'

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

export async function readSetting<Value>(setting: Setting<Value>): Promise<Value> {
  const text = await getSetting(setting.key)
  return (text === null ? undefined : setting.parse(text)) ?? setting.initial
}

export function writeSetting<Value>(
  { key, serialize = String }: Setting<Value>,
  value: NoInfer<Value>,
): Promise<void> {
  return setSetting(key, serialize(value))
}

export function getSelectedDeckId(): Promise<number | null> {
  return readSetting(SETTINGS.selectedDeckId)
}

export function setSelectedDeckId(id: number | null): Promise<void> {
  return writeSetting(SETTINGS.selectedDeckId, id)
}

/** The wordbook that studying is narrowed to, or null for all books. */
export async function getActiveWordbookId(): Promise<number | null> {
  const id = (await readSetting(SETTINGS.activeWordbookId)) ?? 0
  return id > 0 ? id : null
}

export function setActiveWordbookId(id: number | null): Promise<void> {
  return writeSetting(SETTINGS.activeWordbookId, id)
}

/** The user's order of books for new cards, as ids of their root decks. */
export function getNewCardDeckOrder(): Promise<number[]> {
  return readSetting(SETTINGS.newCardDeckOrder)
}

export function setNewCardDeckOrder(deckIds: number[]): Promise<void> {
  return writeSetting(SETTINGS.newCardDeckOrder, deckIds)
}

/** Days after which a trashed book is removed for good; 0 for never. */
export function getTrashRetentionDays(): Promise<number> {
  return readSetting(SETTINGS.trashRetentionDays)
}

export function setTrashRetentionDays(days: number): Promise<void> {
  return writeSetting(SETTINGS.trashRetentionDays, days)
}

export function getCardBackSectionOrder(): Promise<CardBackSection[]> {
  return readSetting(SETTINGS.cardBackSectionOrder)
}

export function setCardBackSectionOrder(order: CardBackSection[]): Promise<void> {
  return writeSetting(SETTINGS.cardBackSectionOrder, order)
}

export function getCardBackHiddenSections(): Promise<CardBackSection[]> {
  return readSetting(SETTINGS.hiddenCardBackSections)
}

export function setCardBackHiddenSections(hidden: CardBackSection[]): Promise<void> {
  return writeSetting(SETTINGS.hiddenCardBackSections, hidden)
}
