import { useEffect } from 'react'
import { DailyArticleProvider } from '../ai/DailyArticleProvider'
import { AppChildren } from './AppChildren'
import { AuthProvider } from './account/AuthProvider'
import { ErrorBoundary } from './ErrorBoundary'
import { startTasks } from './startTasks'
import { useTheme } from './theme/useTheme'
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
