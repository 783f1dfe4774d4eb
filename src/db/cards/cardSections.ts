import { DICTIONARY_BOOK_TITLE } from '../schema'

/** The sections under a card's back; the user can reorder and hide them. */
export const DEFAULT_CARD_BACK_SECTION_ORDER = [
  'definitions',
  'context',
  'usage',
  'links',
  'notes',
] as const

export type CardBackSection = (typeof DEFAULT_CARD_BACK_SECTION_ORDER)[number]

export const CARD_BACK_SECTION_LABELS: Record<CardBackSection, { label: string }> = {
  definitions: { label: '释义' },
  context: { label: '我的语境' },
  usage: { label: '用法' },
  links: { label: '关联' },
  notes: { label: '笔记' },
}

/** All sections: the listed ones first, then the missing ones in default order. */
export function normalizeSectionOrder(value: unknown): CardBackSection[] {
  return [...new Set([...normalizeHiddenSections(value), ...DEFAULT_CARD_BACK_SECTION_ORDER])]
}

export function normalizeHiddenSections(value: unknown): CardBackSection[] {
  return Array.isArray(value) ? [...new Set(value.filter(isSection))] : []
}

/** Where a card's single example sentence is shown. */
export function exampleSectionFor(
  hasContextSentence: boolean,
  source: string | undefined,
): Extract<CardBackSection, 'usage' | 'context'> {
  const isFromBook = Boolean(source) && source !== DICTIONARY_BOOK_TITLE
  return !hasContextSentence && isFromBook ? 'context' : 'usage'
}

function isSection(value: unknown): value is CardBackSection {
  return DEFAULT_CARD_BACK_SECTION_ORDER.includes(value as CardBackSection)
}
