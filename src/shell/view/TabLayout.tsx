import type { ReactNode } from 'react'
import { useLocation } from 'react-router-dom'
import { useAwaitedPath } from '../../platform/navigation/routeStore'
import { BusyBar } from '../../ui/controls/Progress'
import { useDelayedSpinner } from '../../ui/delayedIndicator'
import { useKeyboardOpen } from '../../ui/keyboardOpen'
import { TabBar } from './TabBar'
import { tabIndexOf } from './tabs'

/** The full-screen frame of every page; the tab bar floats over the four main ones. */
export function TabLayout({ children }: { children: ReactNode }) {
  const onTabRoot = tabIndexOf(useLocation().pathname) >= 0
  const keyboardOpen = useKeyboardOpen()
  return (
    <div className="tab-layout">
      <div className="tab-layout-body">{children}</div>
      <AwaitedPageBar />
      {onTabRoot && <TabBar hidden={keyboardOpen} />}
    </div>
  )
}

/** Tells that the next page is coming, when its code takes a while. */
function AwaitedPageBar() {
  const isAwaited = useAwaitedPath() !== null
  const shown = useDelayedSpinner(isAwaited, { delayMs: 300, minVisibleMs: 0, alwaysDelay: true })
  if (!shown) return null
  return (
    <div className="awaited-page-bar">
      <BusyBar label="页面正在载入" />
    </div>
  )
}
