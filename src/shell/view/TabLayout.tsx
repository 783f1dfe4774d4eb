/*
 * Frames the pages and decides whether the tab bar is mounted: only on a tab root, and only while
 * no page has asked through `TabBarContext` to hide it. An open keyboard merely hides the mounted
 * bar.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { useLocation } from 'react-router-dom'
import { useAwaitedPath } from '../../platform/navigation/routeStore'
import { TabBarContext } from '../../platform/navigation/tabBarContext'
import { useKeyboardOpen } from '../../ui/keyboardOpen'
import { AwaitedPageBar } from './AwaitedPageBar'
import { TabBar } from './TabBar'
import { tabIndexOf } from './tabs'

/** The full-screen frame of every page; the tab bar floats over the four main ones. */
export function TabLayout({ children }: { children: ReactNode }) {
  const onTabRoot = tabIndexOf(useLocation().pathname) >= 0
  const keyboardOpen = useKeyboardOpen()
  const [hide, setHide] = useState(false)
  // Resetting during render keeps a page's request from outlasting the tabs; `hide` is then false,
  // so this cannot loop.
  if (hide && !onTabRoot) setHide(false)
  return (
    <TabBarContext value={useMemo(() => ({ hide, setHide }), [hide])}>
      <div className="tab-layout">
        <div className="tab-layout-body">{children}</div>
        <AwaitedPageBar isAwaited={useAwaitedPath() !== null} />
        {onTabRoot && !hide && <TabBar hidden={keyboardOpen} />}
      </div>
    </TabBarContext>
  )
}
