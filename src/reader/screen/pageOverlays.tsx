import { nativeBridge } from '../../platform/nativeBridge'
import { barePath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Icon } from '../../ui/icons/Icon'

/**
 * A browser cannot dim the screen, so the page is darkened instead. At the lowest brightness a tenth
 * of the light remains, or the way back could not be seen.
 */
export function WebDimmer({ brightness }: { brightness: number }) {
  if (brightness >= 100 || nativeBridge.isNative()) return null
  return (
    <div className="reader-dimmer" style={{ opacity: Math.min(0.9, (100 - brightness) / 100) }} />
  )
}

/** Says that the book is only being visited for one sentence. */
export function BackToContextBanner({ backTarget }: { backTarget: string }) {
  const task = barePath(backTarget) === ROUTES.cardify ? '制卡' : '学习'
  return <p className="reader-context-banner">回看上下文 · 返回后继续{task}</p>
}

/** In scrolled text, where no page could carry it. */
export function BookmarkRibbon() {
  return <div className="reader-ribbon" role="img" aria-label="本页已有书签" />
}

interface ReturnButtonProps {
  isCompact: boolean
  isHidden: boolean
  onClick: () => void
}

export function ReturnButton({ isCompact, isHidden, onClick }: ReturnButtonProps) {
  return (
    <button
      type="button"
      className="reader-return"
      aria-label="返回原文位置"
      data-compact={isCompact ? '' : undefined}
      inert={isHidden}
      onClick={onClick}
    >
      <Icon name="undo" size={20} />
      {!isCompact && '返回原文'}
    </button>
  )
}
