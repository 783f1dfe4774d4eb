/*
 * Lets the user open a short form, choose a part of speech, type a sense and add it. The typed
 * values belong to the parent: they come in as `pos` and `text` and go back through `onChange`, so
 * just the open state is kept here. The chip hands the parent a payload for the sheet, and a pick
 * there returns through the same `onChange`.
 */
import { type FormEvent, useRef, useState } from 'react'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { scrollBehavior } from '../../utils/mediaPreferences'
import { posBadgeColor } from '../../utils/text/posBadgeColor'
import { type PosSheetPayload, posChoices } from './posChoices'

interface CustomSenseEntryProps {
  groups: SenseCandidateGroup[]
  pos: string
  text: string
  startsOpen: boolean
  /**
   * Each call carries just the one field that changed.
   */
  onChange: (typed: { customPos: string } | { customText: string }) => void
  onAdd: () => void
  onOpenPosSheet: (payload: PosSheetPayload) => void
}

/** The line in which the user writes a sense of their own. */
export function CustomSenseEntry({
  groups,
  pos,
  text,
  startsOpen,
  onChange,
  onAdd,
  onOpenPosSheet,
}: CustomSenseEntryProps) {
  const [open, setOpen] = useState(startsOpen)
  const inputRef = useRef<HTMLInputElement>(null)
  const choices = posChoices(groups, pos)
  // An empty `pos` means that none is chosen. Any other is found, because `posChoices` adds a
  // current key that is not in its own list, such as "intj.".
  const chosen = pos
    ? [...choices.dictItems, ...choices.extraItems].find(({ key }) => key === pos)
    : undefined
  const { bg, fg } = posBadgeColor(pos)

  function openPosSheet() {
    // The soft keyboard would cover the sheet.
    if (document.activeElement?.matches('input, textarea'))
      (document.activeElement as HTMLElement).blur()
    onOpenPosSheet({ ...choices, current: pos, onPick: (customPos) => onChange({ customPos }) })
  }

  function add(event: FormEvent) {
    // The browser would otherwise submit the form itself and load a page.
    event.preventDefault()
    onAdd()
    // A click on the button can take the focus, so the field gets it back for the next sense.
    inputRef.current?.focus()
    reveal()
  }

  /** The line is the last of the list: opening it or adding a sense pushes it under the tray. */
  function reveal() {
    // The form is not in the document yet when the click that opens it is handled, hence the wait
    // for the next frame. After closing, the ref is null and nothing scrolls.
    requestAnimationFrame(() =>
      inputRef.current?.form?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() }),
    )
  }

  return (
    <div className="sense-entry">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => {
          setOpen(!open)
          reveal()
        }}
      >
        <i className="sense-entry-plus" />
        自定义释义…
      </button>
      {open && (
        <form onSubmit={add}>
          <Chip style={chosen && { background: bg, color: fg }} onClick={openPosSheet}>
            {chosen ? `${pos} ${chosen.short}` : '选择词性'}
          </Chip>
          <input
            ref={inputRef}
            // biome-ignore lint/a11y/noAutofocus: for a field that the user has just asked for
            autoFocus={!startsOpen}
            className="input"
            aria-label="自定义释义"
            placeholder="释义（必填）"
            autoComplete="off"
            value={text}
            onChange={({ target }) => onChange({ customText: target.value })}
          />
          <Button small type="submit" disabled={!text.trim()}>
            加入
          </Button>
        </form>
      )}
    </div>
  )
}
