import type { ReactNode } from 'react'
import { useLocation } from 'react-router-dom'
import { useAwaitedPath } from '../../platform/navigation/routeStore'
import { useKeyboardOpen } from '../../ui/keyboardOpen'
import { AwaitedPageBar } from './AwaitedPageBar'
import { TabBar } from './TabBar'
import { tabIndexOf } from './tabs'

/** The full-screen frame of every page; the tab bar floats over the four main ones. */
export function TabLayout({ children }: { children: ReactNode }) {
  const onTabRoot = tabIndexOf(useLocation().pathname) >= 0
  const keyboardOpen = useKeyboardOpen()
  return (
    <div className="tab-layout">
      <div className="tab-layout-body">{children}</div>
      <AwaitedPageBar isAwaited={useAwaitedPath() !== null} />
      {onTabRoot && <TabBar hidden={keyboardOpen} />}
    </div>
  )
}
