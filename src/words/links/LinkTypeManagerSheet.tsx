/*
 * Lets the user manage custom link types: chips for the stored types, one draft row for the type
 * being edited, and a confirmation before a delete. The stored types arrive through a live query,
 * and useLinkTypeDraft holds the draft with its error and its saving. Closing the sheet, changing
 * to another type or starting a new one first awaits leave, and goes on only if that resolves to
 * true. The owner hears of a deleted type through onTypeDeleted.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import {
  CUSTOM_LINK_PALETTE,
  type CustomLinkType,
  countLinksOfType,
  deleteCustomLinkType,
  getCustomLinkTypes,
  MAX_CUSTOM_LINK_TYPES,
  safeLinkColors,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { IconButton } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { Sheet } from '../../ui/overlays/Sheet'
import { showToast } from '../../ui/overlays/useToast'
import { formatCount } from '../../utils/text/formatCount'
import { LinkTypeChip, linkColorStyle } from './LinkList'
import {
  draftOfNewType,
  draftOfType,
  isLinkTypeDraftDirty,
  type LinkTypeDraft,
} from './linkTypeDraft'
import { useLinkTypeDraft } from './useLinkTypeDraft'
import './linkTypeManager.css'

interface LinkTypeManagerSheetProps {
  open: boolean
  onClose: () => void
  onTypeDeleted: (id: string) => void
}

/**
 * How long the save button carries its data-saved mark.
 */
const SAVED_MARK_MS = 650

/** Makes, renames, recolours and deletes the user's own link types. */
export function LinkTypeManagerSheet({ open, onClose, onTypeDeleted }: LinkTypeManagerSheetProps) {
  const types = useLiveStoreQuery(getCustomLinkTypes, [], [] as CustomLinkType[])
  const { draft, error, show, save, leave } = useLinkTypeDraft(types)
  // A snapshot for the dialog, so that its label and count hold still while it is open. The label
  // is the draft's initial one, not the text being typed.
  const [doomed, setDoomed] = useState<{ id: string; label: string; count: number } | null>(null)
  // The sheet stays open when leave refuses, so a draft that cannot be left is not lost from view.
  const close = async () => (await leave()) && onClose()
  const edit = async (next: LinkTypeDraft) => (await leave()) && show(next)

  async function askToDelete(id: string, label: string) {
    // The dialog opens only once the count is there. A failed count is shown as 0 and does not
    // block the delete.
    setDoomed({ id, label, count: await countLinksOfType(id).catch(() => 0) })
  }

  async function remove(id: string, label: string) {
    // Closes the dialog before the delete starts, so it cannot be confirmed a second time; the
    // outcome is told by a toast.
    setDoomed(null)
    try {
      await deleteCustomLinkType(id)
      // Comes after the awaited delete, so the owner does not drop links of a type that is still
      // stored.
      onTypeDeleted(id)
      showToast(`已删除「${label}」`)
      // Clears the draft directly instead of through leave, because its type no longer exists.
      // After a failed delete the draft stays open.
      show(null)
    } catch {
      showToast('删除失败', { tone: 'error' })
    }
  }

  function leaveOnBlankTap({ target }: MouseEvent) {
    const tapped = target as Element
    // A tap counts as blank when it is inside the sheet but not on a button or the draft row,
    // which act for themselves. closest also covers a tap on an icon within a button. Taps outside
    // the manager's element are ignored, even when React passes them up from a portal.
    if (tapped.closest('.link-type-manager') && !tapped.closest('button, .link-type-draft')) leave()
  }

  return (
    // The sheet is a portal: this element draws nothing, but hears taps on all of it, head included.
    <div hidden onClickCapture={leaveOnBlankTap}>
      <Sheet
        open={open}
        onClose={close}
        title="管理关联类型"
        className="link-type-manager"
        closeLabel="关闭"
      >
        <div className="link-type-manager-body">
          <div className="link-type-chips" data-editing={draft ? '' : undefined}>
            {types.map((type) => {
              const isEdited = type.id === draft?.id
              // The chip being edited previews the draft's palette colour before it is saved,
              // while its label stays the stored one. The other chips take their stored colours
              // through safeLinkColors.
              const colors = isEdited
                ? CUSTOM_LINK_PALETTE[draft.colorIdx]!
                : safeLinkColors(type.fg, type.bg)
              return (
                <LinkTypeChip
                  key={type.id}
                  meta={{ label: type.label, ...colors }}
                  aria-label={`编辑「${type.label}」`}
                  selected={isEdited}
                  onClick={() => (isEdited ? leave({ silent: false }) : edit(draftOfType(type)))}
                />
              )
            })}
            <Chip
              className="link-type-add"
              aria-label="新建关联类型"
              disabled={types.length >= MAX_CUSTOM_LINK_TYPES}
              onClick={async () =>
                (await leave()) && show(draftOfNewType(await getCustomLinkTypes()))
              }
            >
              ＋ 新建类型
            </Chip>
          </div>
          {draft && (
            <DraftRow
              draft={draft}
              error={error}
              onChange={show}
              onSave={() => save({ keepOpen: true })}
              onDelete={(id) => askToDelete(id, draft.initLabel)}
            />
          )}
          <p className="t-small muted">
            内置类型（近义/反义/相关/同族）不可修改；自定义类型删除后其全部关联与注释一并移除。
          </p>
        </div>
        {doomed && (
          <ConfirmDialog
            open
            title="删除关联类型"
            message={`确定删除「${doomed.label}」吗？该类型下 ${formatCount(doomed.count)} 条关联及对应注释将一并删除，此操作不可恢复。`}
            confirmLabel="删除"
            onConfirm={() => remove(doomed.id, doomed.label)}
            onCancel={() => setDoomed(null)}
          />
        )}
      </Sheet>
    </div>
  )
}

interface DraftRowProps {
  draft: LinkTypeDraft
  error: string
  onChange: (draft: LinkTypeDraft) => void
  onSave: () => Promise<boolean>
  onDelete: (id: string) => void
}

function DraftRow({ draft, error, onChange, onSave, onDelete }: DraftRowProps) {
  const [justSaved, setJustSaved] = useState(false)
  useEffect(() => {
    // Each successful save starts the timer, and the cleanup stops it if the row goes away first.
    if (!justSaved) return
    const timer = setTimeout(() => setJustSaved(false), SAVED_MARK_MS)
    return () => clearTimeout(timer)
  }, [justSaved])
  // The mark appears only when onSave resolves to true. Enter runs this as well, except while an
  // input method is composing, where Enter just confirms the characters.
  const save = async () => setJustSaved(await onSave())
  // A draft without an id is a new type: its name field takes the focus and there is no delete
  // button.
  const { id } = draft

  return (
    <div className="link-type-draft" style={linkColorStyle(CUSTOM_LINK_PALETTE[draft.colorIdx]!)}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for a new type to name
        autoFocus={!id}
        className="input"
        aria-label="类型名"
        aria-invalid={error ? true : undefined}
        placeholder="类型名（1~6 字）"
        maxLength={12}
        value={draft.label}
        onChange={({ target }) => onChange({ ...draft, label: target.value })}
        onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && save()}
      />
      <IconButton
        icon="check"
        label="保存"
        className="link-type-save"
        data-saved={justSaved ? '' : undefined}
        disabled={!isLinkTypeDraftDirty(draft)}
        onClick={save}
      />
      {id && (
        <IconButton
          icon="trash"
          label={`删除「${draft.initLabel}」`}
          onClick={() => onDelete(id)}
        />
      )}
      <div className="link-type-swatches">
        {CUSTOM_LINK_PALETTE.map((color, colorIdx) => (
          <button
            key={color.key}
            type="button"
            aria-label={`颜色 ${colorIdx + 1}`}
            aria-pressed={colorIdx === draft.colorIdx}
            style={linkColorStyle(color)}
            onClick={() => onChange({ ...draft, colorIdx })}
          />
        ))}
      </div>
      <p className="field-error" role="alert">
        {error}
      </p>
    </div>
  )
}
