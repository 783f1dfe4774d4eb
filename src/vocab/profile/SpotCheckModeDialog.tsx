/*
 * Lets the user choose how long a spot check runs and then opens its route. The choice is local
 * state that starts at 20, and it reaches the next screen only through the query string. Starting
 * also calls onClose, so the parent that mounts the dialog is the one to remove it.
 */
import { useState } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { ModalDialog } from '../../ui/overlays/ModalDialog'

/**
 * The endless mode is an option like the sizes, so one state and one row of buttons cover both.
 */
const SPOT_CHECK_SIZE_OPTIONS = [10, 20, 30, 'infinite'] as const

/** Open for as long as it is mounted, so that every visit starts from the same choice. */
export function SpotCheckModeDialog({ onClose }: { onClose: () => void }) {
  const [size, setSize] = useState<(typeof SPOT_CHECK_SIZE_OPTIONS)[number]>(20)
  const start = () => {
    onClose()
    // A size of 20 gives count=20, the endless choice gives mode=infinite; the two parameters are
    // never sent together.
    navigateTo(`${ROUTES.vocabSpotCheck}?${size === 'infinite' ? 'mode' : 'count'}=${size}`)
  }
  return (
    <ModalDialog
      open
      title="选择体检模式"
      onClose={onClose}
      footerSeparator={false}
      footer={
        <Button block variant="primary" onClick={start}>
          {size === 'infinite' ? '开始无限体检' : '开始体检'}
        </Button>
      }
    >
      <p className="t-sub muted">从你的估计词汇中随机抽词，滑动卡片判断认识与否</p>
      <div className="vprofile-sizes">
        {SPOT_CHECK_SIZE_OPTIONS.map((option) => (
          <button
            key={option}
            type="button"
            aria-pressed={option === size}
            onClick={() => setSize(option)}
          >
            {option === 'infinite' ? <Icon name="infinity" /> : <b className="t-title">{option}</b>}
            <span className="t-note">{option === 'infinite' ? '无限' : '词'}</span>
          </button>
        ))}
      </div>
    </ModalDialog>
  )
}
