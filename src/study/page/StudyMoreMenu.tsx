import { useRef } from 'react'
import { useCloseOnBack } from '../../platform/navigation/overlayEvent'
import { IconButton } from '../../ui/controls/Button'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { useModalFocus } from '../../ui/overlays/modalFocus'
import './studyMenu.css'

interface StudyMoreMenuProps {
  open: boolean
  onOpenChange: (open: boolean) => void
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
export function StudyMoreMenu(props: StudyMoreMenuProps) {
  const { open, onOpenChange, canUndo, canEdit, canRepairAudio, reviewCount } = props
  const item = (icon: IconName, label: string, action: () => void, count = 0) => (
    <button
      type="button"
      role="menuitem"
      onClick={() => {
        onOpenChange(false)
        action()
      }}
    >
      <Icon name={icon} />
      {label}
      {count > 0 && <small>{count}</small>}
    </button>
  )
  return (
    <>
      <IconButton
        icon="more"
        size={20}
        label="更多操作"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => onOpenChange(!open)}
      />
      {open && (
        <MenuPanel onClose={() => onOpenChange(false)}>
          {canUndo && item('undo', '撤回上次评分', props.onUndo)}
          {canEdit && item('pencil', '编辑卡片', props.onEdit)}
          {canRepairAudio && item('speaker', '修复发音', props.onRepairAudio)}
          {item('history', '今日回顾', props.onReview, reviewCount)}
        </MenuPanel>
      )}
    </>
  )
}

function MenuPanel({ onClose, children }: { onClose: () => void; children: React.ReactNode }) {
  const menuRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useModalFocus(menuRef, true, onClose)
  useCloseOnBack(true, onClose)
  return (
    <>
      <div className="menu-backdrop" aria-hidden="true" onClick={onClose} />
      <div
        ref={menuRef}
        className="menu study-menu"
        role="menu"
        aria-label="更多操作"
        tabIndex={-1}
        onKeyDown={onKeyDown}
      >
        {children}
      </div>
    </>
  )
}
