import { useEffect } from 'react'
import { HashRouter } from 'react-router-dom'
import { AppChildren } from './AppChildren'
import { ErrorBoundary } from './ErrorBoundary'
import { runStartTasks } from './startTasks'
import { useTheme } from './theme/useTheme'

/** The root of the app; lives until the page closes. */
export function App() {
  useTheme()
  useEffect(runStartTasks, [])
  return (
    <ErrorBoundary>
      <HashRouter>
        <AppChildren />
      </HashRouter>
    </ErrorBoundary>
  )
}
