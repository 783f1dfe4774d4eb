import { createContext, type ReactNode, useMemo, useState } from 'react'
import { useLocation } from 'react-router-dom'
import { useKeyboardOpen } from '../../ui/keyboardOpen'
import { TabBar } from './TabBar'
import { tabIndexOf } from './tabs'

/** Lets a tab page take the tab bar away until the user leaves the tabs. */
export const TabBarContext = createContext<{ hide: boolean; setHide: (hide: boolean) => void }>({
  hide: false,
  setHide: () => {},
})

/** The full-screen frame of every page; the tab bar floats over the four main ones. */
export function TabLayout({ children }: { children: ReactNode }) {
  const onTabRoot = tabIndexOf(useLocation().pathname) >= 0
  const [hide, setHide] = useState(false)
  const keyboardOpen = useKeyboardOpen()
  if (hide && !onTabRoot) setHide(false)
  const context = useMemo(() => ({ hide, setHide }), [hide])
  return (
    <TabBarContext value={context}>
      <div className="tab-layout">
        <div className="tab-layout-body">{children}</div>
        {onTabRoot && !hide && <TabBar hidden={keyboardOpen} />}
      </div>
    </TabBarContext>
  )
}
