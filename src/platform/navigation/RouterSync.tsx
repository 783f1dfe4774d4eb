import { useLayoutEffect } from 'react'
import { useLocation, useNavigate } from 'react-router-dom'
import { guardBrowserSteps, noteHistoryEntry } from './browserHistory'
import { backGuard } from './hardwareBack'
import { registerNavigator, setRoute } from './routeStore'

/** Keeps the route store and the history in step with the router, before the screen paints. */
export function RouterSync() {
  const location = useLocation()
  const navigate = useNavigate()
  useLayoutEffect(() => {
    registerNavigator(navigate)
    return () => registerNavigator(null)
  }, [navigate])
  useLayoutEffect(() => guardBrowserSteps(backGuard), [])
  useLayoutEffect(() => {
    noteHistoryEntry(location)
    setRoute(location.pathname, location.state)
  }, [location])
  return null
}
