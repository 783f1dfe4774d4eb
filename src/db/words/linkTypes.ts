import { parseJson } from '../../utils/json'
import { db, type WordLinkGroup } from '../schema'
import { SETTINGS } from '../settingKeys'
import { getSetting, setSetting } from '../settings'

/** How links of one type are shown. */
export type LinkTypeMeta = Pick<WordLinkGroup, 'label' | 'fg' | 'bg'>

/** A link type that the user made. */
export interface CustomLinkType extends LinkTypeMeta {
  id: string
  order: number
}

/** All link types in the order of display. */
export interface LinkTypeCatalog {
  order: string[]
  meta: Record<string, LinkTypeMeta>
}

export const CUSTOM_LINK_TYPES_KEY = SETTINGS.customLinkTypes.key
export const MAX_CUSTOM_LINK_TYPES = 10
const MAX_LABEL_LENGTH = 6

const FALLBACK_COLORS = { fg: 'var(--text-sec)', bg: 'var(--surface)' }
const PLAIN_COLOR = /^(?:var\(--[\w-]+\)|#[\da-f]+|[a-z]+|(?:rgb|hsl)a?\([\d\s.,%/]+\))$/i

const BUILTIN_LINK_TYPES = ['synonym', 'antonym', 'related', 'family'] as const
const BUILTIN_LINK_TYPE_META: Record<(typeof BUILTIN_LINK_TYPES)[number], LinkTypeMeta> = {
  synonym: { label: '近义', fg: 'var(--emerald)', bg: 'var(--emerald-bg)' },
  antonym: { label: '反义', fg: 'var(--rose)', bg: 'var(--rose-bg)' },
  related: { label: '相关', fg: 'var(--primary)', bg: 'var(--primary-soft)' },
  family: { label: '同族', fg: 'var(--amber)', bg: 'var(--amber-bg)' },
}
export const BUILTIN_LINK_TYPE_LABELS = BUILTIN_LINK_TYPES.map(
  (type) => BUILTIN_LINK_TYPE_META[type].label,
)

/** The colours that a user's link type can have. */
export const CUSTOM_LINK_PALETTE = ['c1', 'c2', 'c3', 'c4', 'c5', 'c6', 'c7', 'c8'].map((key) => ({
  key,
  fg: `var(--link-${key}-fg)`,
  bg: `var(--link-${key}-bg)`,
}))

export async function getCustomLinkTypes(): Promise<CustomLinkType[]> {
  return parseCustomLinkTypes(await getSetting(CUSTOM_LINK_TYPES_KEY))
}

/** Reads the stored list; a damaged one counts as empty. */
export function parseCustomLinkTypes(stored: string | null | undefined): CustomLinkType[] {
  const types = parseJson(stored)
  if (!Array.isArray(types)) return []
  return types.filter((type) => typeof type?.id === 'string').sort((a, b) => a.order - b.order)
}

/** What is wrong with a label, or null. */
export function validateCustomLinkLabel(label: string, takenLabels: string[]): string | null {
  const text = label.trim()
  if (!text) return '名称不能为空'
  if ([...text].length > MAX_LABEL_LENGTH) return `名称最长 ${MAX_LABEL_LENGTH} 个字符`
  return takenLabels.some((taken) => taken.trim() === text) ? '该名称已存在' : null
}

export function addCustomLinkType({ label, fg, bg }: LinkTypeMeta): Promise<CustomLinkType> {
  return db.transaction('rw', db.settings, async () => {
    const types = await getCustomLinkTypes()
    if (types.length >= MAX_CUSTOM_LINK_TYPES) {
      throw new Error(`自定义关联类型最多 ${MAX_CUSTOM_LINK_TYPES} 个`)
    }
    const id = `c_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`
    const order = (types.at(-1)?.order ?? -1) + 1
    const type = { id, label: label.trim(), fg, bg, order }
    await storeTypes([...types, type])
    return type
  })
}

export function updateCustomLinkType(
  id: string,
  changes: Partial<Omit<CustomLinkType, 'id'>>,
): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    const types = await getCustomLinkTypes()
    const type = types.find((other) => other.id === id)
    if (!type) return
    Object.assign(type, changes)
    type.label = type.label.trim()
    await storeTypes(types)
  })
}

/** Deletes a link type with all its links and the notes on them; cards keep what they show. */
export function deleteCustomLinkType(id: string): Promise<void> {
  return db.transaction('rw', db.settings, db.wordLinkItems, db.wordPairNotes, async () => {
    await db.wordLinkItems.filter(({ type }) => type === id).delete()
    await db.wordPairNotes.filter(({ type }) => type === id).delete()
    await storeTypes((await getCustomLinkTypes()).filter((type) => type.id !== id))
  })
}

export async function linkTypeCatalog(): Promise<LinkTypeCatalog> {
  return catalogOfLinkTypes(await getCustomLinkTypes())
}

/** The built-in types with the user's own behind them. */
export function catalogOfLinkTypes(customTypes: CustomLinkType[]): LinkTypeCatalog {
  const custom = customTypes.map(
    ({ id, label, fg, bg }) => [id, { label, ...safeLinkColors(fg, bg) }] as const,
  )
  return {
    order: [...BUILTIN_LINK_TYPES, ...customTypes.map(({ id }) => id)],
    meta: { ...BUILTIN_LINK_TYPE_META, ...Object.fromEntries(custom) },
  }
}

/** A type that was deleted shows its own id, in quiet colours. */
export function linkTypeMetaOf(meta: LinkTypeCatalog['meta'], type: string): LinkTypeMeta {
  const known = Object.hasOwn(meta, type) ? meta[type] : undefined
  return known ?? { label: type, ...FALLBACK_COLORS }
}

/** Stored colours may come from a backup, and go into styles. */
export function safeLinkColors(fg: string, bg: string): Omit<LinkTypeMeta, 'label'> {
  return PLAIN_COLOR.test(fg) && PLAIN_COLOR.test(bg) ? { fg, bg } : FALLBACK_COLORS
}

export function countLinksOfType(id: string): Promise<number> {
  return db.wordLinkItems.filter(({ type }) => type === id).count()
}

function storeTypes(types: CustomLinkType[]): Promise<void> {
  return setSetting(CUSTOM_LINK_TYPES_KEY, JSON.stringify(types))
}
