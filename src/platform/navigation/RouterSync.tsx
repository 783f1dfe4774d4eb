import { useLayoutEffect } from 'react'
import { useLocation, useNavigate } from 'react-router-dom'
import { registerNavigator, setRoute } from './routeStore'

/** Keeps the route store in step with the router, before the screen paints. */
export function RouterSync() {
  const location = useLocation()
  const navigate = useNavigate()
  useLayoutEffect(() => {
    registerNavigator(navigate)
    return () => registerNavigator(null)
  }, [navigate])
  useLayoutEffect(() => setRoute(location.pathname, location.state), [location])
  return null
}
