import { type ReactNode, useEffect, useState } from 'react'
import { HashRouter } from 'react-router-dom'
import { DailyArticleProvider } from '../ai/shorts/DailyArticleProvider'
import { AuthProvider } from '../platform/account/AuthProvider'
import { useTheme } from '../platform/theme/useTheme'
import { watchLostFocus } from '../ui/focus'
import { AppChildren } from './AppChildren'
import { ErrorBoundary } from './ErrorBoundary'
import { startTasks } from './startTasks'
import { VersionGate } from './updates/VersionGate'
import { whenPageHasContent } from './view/pageContent'
import { preloadScreens } from './view/Screen'

/** The root of the app; lives until the page closes. */
export function App() {
  useTheme()
  useEffect(() => startTasks(), [])
  useEffect(() => watchLostFocus(), [])
  return (
    <ErrorBoundary>
      <VersionGate>
        <AppRouter>
          <AuthProvider>
            <DailyArticleProvider>
              <AppChildren />
            </DailyArticleProvider>
          </AuthProvider>
        </AppRouter>
      </VersionGate>
    </ErrorBoundary>
  )
}

/** Late enough to leave the first page alone. */
const PRELOAD_AFTER_MS = 2500

/**
 * The hash router. At first a navigation keeps the old page in view until the new one's code is
 * there; once all code is loaded, pages change within the frame of the tap.
 */
function AppRouter({ children }: { children: ReactNode }) {
  const [allLoaded, setAllLoaded] = useState(false)
  useEffect(() => {
    let cancel = () => clearTimeout(timer)
    const timer = setTimeout(() => {
      cancel = whenPageHasContent(loadRest)
    }, PRELOAD_AFTER_MS)
    async function loadRest() {
      setAllLoaded(await preloadScreens())
      // An open tab must be able to open its books and save its data even when the site has gone.
      await import('../reader/prepareReader')
        .then(({ prepareReader }) => prepareReader())
        .catch(() => {})
      await import('../settings/backup/backupExport').catch(() => {})
      // By far the largest download, so it comes last, unless a word is looked up before.
      await import('../dictionary/dictionaryClient')
        .then(({ ensureDictReady }) => ensureDictReady())
        .catch(() => {})
    }
    return () => cancel()
  }, [])
  return <HashRouter useTransitions={!allLoaded}>{children}</HashRouter>
}
