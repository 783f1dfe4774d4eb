import { createContext } from 'react'

interface TabBarControl {
  hide: boolean
  setHide: (hide: boolean) => void
}

/** Lets a tab page take the tab bar away, until the user leaves the tabs. */
export const TabBarContext = createContext<TabBarControl>({ hide: false, setHide: () => {} })
