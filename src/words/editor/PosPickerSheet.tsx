/*
 * Offers the parts of speech in a sheet and passes the tapped key to the `onPick` of the payload,
 * then asks the parent to close. The parent opens the sheet with a payload and closes it with
 * null, while the rows are drawn from a copy of the last payload held in state.
 */
import { useState } from 'react'
import { Icon } from '../../ui/icons/Icon'
import { Sheet } from '../../ui/overlays/Sheet'
import { PosBadge } from '../../ui/PosBadge'
import type { PosChoice, PosSheetPayload } from './posChoices'
import './posPickerSheet.css'

interface PosPickerSheetProps {
  /** Null closes the sheet. */
  payload: PosSheetPayload | null
  onClose: () => void
}

/** Chooses the part of speech of the user's next own sense. */
export function PosPickerSheet({ payload, onClose }: PosPickerSheetProps) {
  // The choices stay in the sheet while it leaves.
  const [shown, setShown] = useState(payload)
  // Setting state while rendering makes React render again with the new payload before it paints,
  // and the comparison then ends the repetition. Null is not taken over, so `shown` keeps the old
  // rows while `open` turns false.
  if (payload && payload !== shown) setShown(payload)
  if (!shown) return null
  const { current, dictItems, extraItems, onPick } = shown

  // The clear button comes here with an empty key, which stands for no part of speech.
  function pick(key: string) {
    onPick(key)
    onClose()
  }

  const choiceRow = (choice: PosChoice) => (
    <PosChoiceRow
      key={choice.key}
      choice={choice}
      isCurrent={choice.key === current}
      onPick={pick}
    />
  )

  return (
    <Sheet open={payload !== null} title="选择词性" className="pos-sheet" onClose={onClose}>
      {current && (
        <button type="button" className="option pos-sheet-clear" onClick={() => pick('')}>
          清除词性
          <Icon name="close" size={20} />
        </button>
      )}
      {dictItems.length > 0 && <h3>词典词性</h3>}
      {dictItems.map(choiceRow)}
      <h3>{dictItems.length > 0 ? '其他词性' : '全部词性'}</h3>
      {extraItems.map(choiceRow)}
    </Sheet>
  )
}

interface PosChoiceRowProps {
  choice: PosChoice
  isCurrent: boolean
  onPick: (key: string) => void
}

function PosChoiceRow({ choice: { key, short }, isCurrent, onPick }: PosChoiceRowProps) {
  return (
    <button type="button" className="option" aria-pressed={isCurrent} onClick={() => onPick(key)}>
      <span className="pos-sheet-badge">
        <PosBadge pos={key} text={key} />
      </span>
      {short}
      {isCurrent && <Icon name="check" size={20} />}
    </button>
  )
}
