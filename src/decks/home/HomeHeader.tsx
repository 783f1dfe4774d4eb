/*
 * Renders the home's top bar with its shortcuts to other screens and keeps the phone's status bar
 * in step with it. `inView` decides whether the import progress button is mounted, while
 * `inverted` drives both the header's styling and the status bar effect.
 */
import { useEffect } from 'react'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { setStatusBarStyle } from '../../platform/theme/systemTheme'
import { useTheme } from '../../platform/theme/useTheme'
import { IconButton } from '../../ui/controls/Button'
import { type MenuItem, MoreMenuButton } from '../../ui/overlays/MoreMenuButton'
import { ImportProgressButton } from '../list/ImportProgressButton'

interface HomeHeaderProps {
  inView: boolean
  /** The header stands on the dark cover, and the phone's status bar with it. */
  inverted: boolean
}

const MENU_ITEMS: MenuItem[] = [
  { icon: 'target', label: '难词诊所', onClick: () => navigateTo(ROUTES.reviewStats) },
  { icon: 'swap', label: '切换牌组', onClick: () => navigateTo(ROUTES.decks) },
]

export function HomeHeader({ inView, inverted }: HomeHeaderProps) {
  const { resolvedTheme } = useTheme()
  // Runs again when the theme changes, but an inverted header stays dark. The arrow hands the
  // call's result to React, so that has to be a cleanup function or nothing.
  useEffect(() => setStatusBarStyle(inverted ? 'dark' : resolvedTheme), [inverted, resolvedTheme])
  return (
    <header className="page-head home-head" data-inverted={inverted}>
      <h1 lang="en">Vantrel</h1>
      {inView && <ImportProgressButton />}
      <IconButton icon="search" label="词典查询" onClick={() => navigateTo(ROUTES.dictionary)} />
      <IconButton icon="chart" label="学习统计" onClick={() => navigateTo(ROUTES.stats)} />
      <MoreMenuButton items={MENU_ITEMS} />
    </header>
  )
}
