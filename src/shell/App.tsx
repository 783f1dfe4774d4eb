import { useEffect } from 'react'
import { DailyArticleProvider } from '../ai/shorts/DailyArticleProvider'
import { AuthProvider } from '../platform/account/AuthProvider'
import { useTheme } from '../platform/theme/useTheme'
import { AppChildren } from './AppChildren'
import { ErrorBoundary } from './ErrorBoundary'
import { startTasks } from './startTasks'
import { VersionGate } from './updates/VersionGate'
import { AppRouter } from './view/AppRouter'

/** The root of the app; lives until the page closes. */
export function App() {
  useTheme()
  useEffect(() => startTasks(), [])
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
