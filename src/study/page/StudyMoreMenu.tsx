/*
 * Shows the "more" button and, once it is pressed, a menu placed just below it. The place doubles
 * as the open flag: setting it opens the menu, clearing it closes the menu. Undo, edit and audio
 * repair appear only when the caller allows them, while today's review is there each time.
 */
import { type CSSProperties, useState } from 'react'
import { focusStudiedCard } from '../../cards/face/StudyFace'
import { IconButton } from '../../ui/controls/Button'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { Menu } from '../../ui/overlays/Menu'
import { formatCount } from '../../utils/text/formatCount'
import './studyMenu.css'

interface StudyMoreMenuProps {
  canUndo: boolean
  canEdit: boolean
  canRepairAudio: boolean
  /** Cards reviewed today. */
  reviewCount: number
  onUndo: () => void
  onEdit: () => void
  onRepairAudio: () => void
  onReview: () => void
}

/** What can be done with the card on screen besides rating it. */
export function StudyMoreMenu({ canUndo, canEdit, canRepairAudio, ...props }: StudyMoreMenuProps) {
  /** Undefined while the menu is closed. */
  const [place, setPlace] = useState<CSSProperties>()
  const close = () => setPlace(undefined)
  // A count of zero is left out, so today's review shows no number before the first card has been
  // reviewed.
  const item = (icon: IconName, label: string, action: () => void, count = 0) => (
    <button
      type="button"
      role="menuitem"
      onClick={() => {
        // The clicked item disappears with the menu, so focus is handed on here. The action runs
        // last, so whatever it opens can take the focus from there.
        focusStudiedCard()
        close()
        action()
      }}
    >
      <Icon name={icon} />
      {label}
      {count > 0 && <small>{formatCount(count)}</small>}
    </button>
  )
  return (
    <>
      <IconButton
        icon="more"
        size={20}
        label="更多操作"
        aria-haspopup="menu"
        aria-expanded={place !== undefined}
        onClick={({ currentTarget }) => setPlace(placeUnder(currentTarget))}
      />
      {place && (
        <Menu label="更多操作" className="study-menu" place={place} onClose={close}>
          {canUndo && item('undo', '撤回上次评分', props.onUndo)}
          {canEdit && item('pencil', '编辑卡片', props.onEdit)}
          {canRepairAudio && item('speaker', '修复发音', props.onRepairAudio)}
          {item('history', '今日回顾', props.onReview, props.reviewCount)}
        </Menu>
      )}
    </>
  )
}

function placeUnder(button: Element): CSSProperties {
  const { right, bottom } = button.getBoundingClientRect()
  // `right` is measured from the window's right edge: a button ending at 380 in a window 390 wide
  // gives 390 - 380 + 8 = 18.
  return { top: bottom + 4, right: window.innerWidth - right + 8 }
}
