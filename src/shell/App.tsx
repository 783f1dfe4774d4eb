import { AppChildren } from './AppChildren'
import { ErrorBoundary } from './ErrorBoundary'
import { useTheme } from './theme/useTheme'
import { AppRouter } from './view/AppRouter'

/** The root of the app; lives until the page closes. */
export function App() {
  useTheme()
  return (
    <ErrorBoundary>
      <AppRouter>
        <AppChildren />
      </AppRouter>
    </ErrorBoundary>
  )
}
