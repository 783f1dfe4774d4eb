/*
 * Draws the tab navigation with one tab marked active, and squashes the thumb briefly when that
 * mark moves. The active index is derived on every render from the router's location and the
 * awaited path, and reaches the stylesheet as `--tab-i`. A click only asks for navigation; the
 * mark then follows from the paths.
 */
import { type CSSProperties, useEffect, useRef } from 'react'
import { useLocation } from 'react-router-dom'
import { barePath, navigateTo, useAwaitedPath } from '../../platform/navigation/routeStore'
import { Icon } from '../../ui/icons/Icon'
import { classNames } from '../../utils/classNames'
import { prefersReducedMotion } from '../../utils/mediaPreferences'
import { TAB_ITEMS, tabIndexOf } from './tabs'

const SQUASH: Keyframe[] = [
  { transform: 'scale(1, 1)' },
  { transform: 'scale(1.07, 0.94)', offset: 0.25 },
  { transform: 'scale(1.03, 0.975)', offset: 0.55 },
  { transform: 'scale(1.01, 0.99)', offset: 0.8 },
  { transform: 'scale(1, 1)' },
]

/** The floating bar that leads to the four main pages. */
export function TabBar({ hidden = false }: { hidden?: boolean }) {
  const { pathname } = useLocation()
  const awaited = tabIndexOf(barePath(useAwaitedPath() ?? pathname))
  // An awaited tab wins, so the mark moves before its page has come. With tab 2 in view and a page
  // outside the bar awaited, `awaited` is negative and 2 stays marked; if neither path is a tab,
  // the result is 0.
  const active = awaited >= 0 ? awaited : Math.max(0, tabIndexOf(pathname))
  const fillRef = useRef<HTMLElement>(null)
  // Starts at the first active index, so mounting plays no squash.
  const shownIndex = useRef(active)

  useEffect(() => {
    if (shownIndex.current === active) return
    shownIndex.current = active
    if (!prefersReducedMotion()) fillRef.current?.animate(SQUASH, { duration: 420 })
  }, [active])

  return (
    <nav
      className="tab-bar"
      aria-label="主导航"
      hidden={hidden}
      style={{ '--tab-i': active } as CSSProperties}
    >
      <span className="tab-bar-thumb" aria-hidden="true">
        <i ref={fillRef} className="tab-bar-thumb-fill" />
      </span>
      {TAB_ITEMS.map((item, index) => (
        <button
          key={item.path}
          type="button"
          className={classNames('tab-bar-tab', index === active && 'active')}
          aria-label={item.label}
          aria-current={index === active ? 'page' : undefined}
          onClick={() => {
            // `active` already counts an awaited tab, so tapping it again while it loads does
            // nothing.
            if (index !== active) navigateTo(item.path)
          }}
        >
          <Icon name={item.icon} className="tab-bar-icon" />
          <span className="tab-bar-label">{item.label}</span>
        </button>
      ))}
    </nav>
  )
}
