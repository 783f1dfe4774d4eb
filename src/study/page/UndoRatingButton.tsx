/*
 * Draws the button that takes back a rating, in one of two forms around the same icon: a bare icon
 * button that can be disabled, or a plain button with text beside the icon. Both hand the click
 * straight to the caller's handler.
 */
import type { CSSProperties } from 'react'
import { Button } from '../../ui/controls/Button'
import { classNames } from '../../utils/classNames'
import './undoRatingButton.css'

interface UndoIconProps {
  size?: number
  strokeWidth?: number
}

/**
 * Hidden from screen readers, so the button around it must supply the name.
 */
function UndoIcon({ size = 17, strokeWidth = 2.6 }: UndoIconProps) {
  return (
    <svg className="icon" style={{ width: size, height: size, strokeWidth }} aria-hidden="true">
      <use href="#icon-undo" />
    </svg>
  )
}

interface UndoRatingButtonProps {
  /** "icon" stands in a page's header, anything else under a message. */
  variant: 'icon' | 'soft'
  onClick: () => void
  /** Only the icon can be switched off; the soft button is simply not shown. */
  enabled?: boolean
  /**
   * Text of the soft button; the icon form ignores it and keeps its own fixed aria-label.
   */
  label?: string
  className?: string
  style?: CSSProperties
}

export function UndoRatingButton({
  variant,
  onClick,
  enabled = true,
  label = '撤回刚刚的评分',
  className,
  style,
}: UndoRatingButtonProps) {
  if (variant === 'icon') {
    return (
      <button
        type="button"
        className={classNames('icon-btn undo-icon-btn', className)}
        style={style}
        aria-label="撤回上次评分"
        disabled={!enabled}
        onClick={onClick}
      >
        <UndoIcon />
      </button>
    )
  }
  return (
    <Button
      variant="plain"
      className={classNames('undo-btn', className)}
      style={style}
      onClick={onClick}
    >
      <UndoIcon strokeWidth={2.4} />
      {label}
    </Button>
  )
}
