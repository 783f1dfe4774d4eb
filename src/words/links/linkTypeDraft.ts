import { CUSTOM_LINK_PALETTE, type LinkTypeMeta } from '../../db/words/linkTypes'

/** A link type while the user edits it. */
export interface LinkTypeDraft {
  /** Absent for a new type. */
  id?: string
  label: string
  initLabel: string
  /** Place in the palette. */
  colorIdx: number
  initColorIdx: number
}

/** The first colour that no type has, or the first of all. */
export function nextFreePaletteIndex(types: Pick<LinkTypeMeta, 'fg'>[]): number {
  const used = new Set(types.map(({ fg }) => fg))
  return Math.max(
    0,
    CUSTOM_LINK_PALETTE.findIndex(({ fg }) => !used.has(fg)),
  )
}

export function isLinkTypeDraftDirty(draft: LinkTypeDraft): boolean {
  const label = draft.label.trim()
  if (!draft.id) return label !== ''
  return label !== draft.initLabel.trim() || draft.colorIdx !== draft.initColorIdx
}
