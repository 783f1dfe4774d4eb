import { generatePath } from 'react-router-dom'
import { barePath, type RouteState } from './routeStore'
import { matchRoute, SCREEN_ROUTES } from './routes'

/** The parent of a path, its ids filled in; null for a tab root or an unknown path. */
function parentRouteOf(path: string): string | null {
  const match = matchRoute(path)
  if (!match?.route.parent) return null
  const parentPath: string = SCREEN_ROUTES[match.route.parent].path
  return generatePath(parentPath, match.params)
}

/** True for a path that surely leads to a screen of this app. */
export function isSafeKnownPath(value: unknown): value is string {
  return isLocalPath(value) && !value.includes('..') && matchRoute(value) !== undefined
}

/** A return path that arrived in a query parameter: the value itself, or null when it may lead out. */
export function safeReturnPath(value: unknown): string | null {
  return isLocalPath(value) ? value : null
}

interface BackOrigin {
  pathname: string
  state?: RouteState | null
  fallback?: string
}

/** Where a screen's way back leads: where it was opened from, else its parent, else the fallback. */
export function resolveBackTarget({ pathname, state, fallback }: BackOrigin): string | null {
  const from = state?.from
  if (isSafeKnownPath(from) && barePath(from) !== pathname) return from
  const parent = parentRouteOf(pathname)
  if (parent !== null) return parent
  return isSafeKnownPath(fallback) ? fallback : null
}

function isLocalPath(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.startsWith('/') &&
    !value.startsWith('//') &&
    !value.includes('://') &&
    !/[\r\n]/.test(value)
  )
}
