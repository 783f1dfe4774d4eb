import { useRef, useState } from 'react'
import {
  addCustomLinkType,
  BUILTIN_LINK_TYPE_LABELS,
  CUSTOM_LINK_PALETTE,
  type CustomLinkType,
  updateCustomLinkType,
  validateCustomLinkLabel,
} from '../../db/database'
import { showToast } from '../../ui/overlays/useToast'
import { isLinkTypeDraftDirty, type LinkTypeDraft } from './linkTypeDraft'

/** The one link type that is being made or changed in the type manager. */
export function useLinkTypeDraft(types: CustomLinkType[]) {
  const [draft, setDraft] = useState<LinkTypeDraft | null>(null)
  const [error, setError] = useState('')
  // A second tap during the write would make the type twice.
  const isSaving = useRef(false)

  function show(next: LinkTypeDraft | null) {
    setDraft(next)
    setError('')
  }

  /** False when the draft stays open with a message. */
  async function save({ silent = false, keepOpen = false } = {}): Promise<boolean> {
    if (!draft || isSaving.current) return false
    const others = types.filter(({ id }) => id !== draft.id).map(({ label }) => label)
    const problem = validateCustomLinkLabel(draft.label, [...BUILTIN_LINK_TYPE_LABELS, ...others])
    if (problem) {
      setError(problem)
      return false
    }
    isSaving.current = true
    try {
      const saved = await storeDraft(draft)
      if (!silent) showToast(draft.id ? '已保存' : '已新建关联类型')
      show(keepOpen ? saved : null)
      return true
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || '操作失败')
      return false
    } finally {
      isSaving.current = false
    }
  }

  /** Closes the draft, saving it when it has changes; false when that failed. */
  async function leave({ silent = true } = {}): Promise<boolean> {
    if (draft && isLinkTypeDraftDirty(draft)) return save({ silent })
    show(null)
    return true
  }

  return { draft, error, show, save, leave }
}

async function storeDraft(draft: LinkTypeDraft): Promise<LinkTypeDraft> {
  const { fg, bg } = CUSTOM_LINK_PALETTE[draft.colorIdx]!
  const label = draft.label.trim()
  if (draft.id) await updateCustomLinkType(draft.id, { label, fg, bg })
  const id = draft.id ?? (await addCustomLinkType({ label, fg, bg })).id
  return { ...draft, id, label, initLabel: label, initColorIdx: draft.colorIdx }
}
