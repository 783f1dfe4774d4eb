import {
  CUSTOM_LINK_PALETTE,
  type CustomLinkType,
  type LinkTypeMeta,
} from '../../db/words/linkTypes'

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

export function draftOfType({ id, label, fg }: CustomLinkType): LinkTypeDraft {
  const colorIdx = Math.max(
    0,
    CUSTOM_LINK_PALETTE.findIndex((color) => color.fg === fg),
  )
  return { id, label, initLabel: label, colorIdx, initColorIdx: colorIdx }
}

export function draftOfNewType(types: CustomLinkType[]): LinkTypeDraft {
  const colorIdx = nextFreePaletteIndex(types)
  return { label: '', initLabel: '', colorIdx, initColorIdx: colorIdx }
}
