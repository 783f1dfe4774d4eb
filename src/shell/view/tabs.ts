import { ROUTES } from '../../platform/navigation/routes'
import type { IconName } from '../../ui/icons/Icon'

interface TabItem {
  path: string
  label: string
  icon: IconName
}

/** The tab bar's four pages, in its order. */
export const TAB_ITEMS: readonly TabItem[] = [
  { path: ROUTES.flashcardHome, label: '闪卡', icon: 'tab-cards' },
  { path: ROUTES.bookshelf, label: '阅读', icon: 'tab-book' },
  { path: ROUTES.bookstore, label: '发现', icon: 'tab-compass' },
  { path: ROUTES.settings, label: '设置', icon: 'tab-gear' },
]

/** A page's place in the tab bar, or -1. */
export function tabIndexOf(path: string): number {
  const rooted = path.startsWith('/') ? path : `/${path}`
  return TAB_ITEMS.findIndex((item) => item.path === rooted)
}
