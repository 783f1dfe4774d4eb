import { useEffect, useEffectEvent, useRef } from 'react'
import { Icon, type IconName } from '../../shell/look/Icon'
import './studyMenu.css'

interface StudyMoreMenuProps {
  open: boolean
  canUndo: boolean
  canEdit: boolean
  canRepairAudio?: boolean
  /** Cards reviewed today. */
  reviewCount: number
  onClose: () => void
  onUndo: () => void
  onEdit: () => void
  onRepairAudio?: () => void
  onReview: () => void
}

/** What can be done with the card on screen besides rating it. */
export function StudyMoreMenu(props: StudyMoreMenuProps) {
  return props.open ? <OpenMenu {...props} /> : null
}

function OpenMenu({
  canUndo,
  canEdit,
  canRepairAudio = false,
  reviewCount,
  onClose,
  onUndo,
  onEdit,
  onRepairAudio,
  onReview,
}: StudyMoreMenuProps) {
  const menuRef = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const opener = document.activeElement
    menuRef.current?.focus({ preventScroll: true })
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape') close()
    }
    window.addEventListener('keydown', onKey)
    return () => {
      window.removeEventListener('keydown', onKey)
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    }
  }, [])

  const item = (icon: IconName, label: string, action?: () => void, count = 0) => (
    <button
      type="button"
      role="menuitem"
      onClick={() => {
        onClose()
        action?.()
      }}
    >
      <Icon name={icon} />
      {label}
      {count > 0 && <small>{count}</small>}
    </button>
  )
  return (
    <>
      <div className="menu-backdrop" aria-hidden="true" onClick={onClose} />
      <div
        ref={menuRef}
        className="menu study-menu"
        role="menu"
        aria-label="更多操作"
        tabIndex={-1}
      >
        {canUndo && item('undo', '撤回上次评分', onUndo)}
        {canEdit && item('pencil', '编辑卡片', onEdit)}
        {canRepairAudio && item('speaker', '修复发音', onRepairAudio)}
        {item('clock', '今日回顾', onReview, reviewCount)}
      </div>
    </>
  )
}
