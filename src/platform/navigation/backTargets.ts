import { barePath, type RouteState } from './routeStore'

/**
 * Where each screen's way back leads when nothing better is known; the tab roots have none.
 * A path is tried against the literal patterns first, then against those with parameters, in this order.
 */
const ROUTE_PARENTS: readonly (readonly [pattern: string, parent: string | null])[] = [
  ['/', null],
  ['/bookshelf', null],
  ['/bookstore', null],
  ['/settings', null],
  ['/journal', '/bookstore'],
  ['/bookstore/list', '/bookstore'],
  ['/bookstore/shared', '/bookstore'],
  ['/bookstore/:id', '/bookstore'],
  ['/epub/:bookId', '/bookshelf'],
  ['/book/:bookId', '/bookshelf'],
  ['/staging', '/bookshelf'],
  ['/reading-stats', '/bookshelf'],
  ['/shorts', '/bookshelf'],
  ['/shorts/archive', '/shorts'],
  ['/shorts/judge', '/bookshelf'],
  ['/decks', '/'],
  ['/deck/:id', '/decks'],
  ['/deck/:id/add', '/deck/:id'],
  ['/study', '/'],
  ['/stats', '/'],
  ['/review-stats', '/'],
  ['/custom-review', '/review-stats'],
  ['/vocabulary-profile', '/'],
  ['/vocab-test', '/vocabulary-profile'],
  ['/vocab-spot-check', '/vocabulary-profile'],
  ['/vocab-change-log', '/vocabulary-profile'],
  ['/vocab-change-log/:batchId', '/vocab-change-log'],
  ['/cardify', '/staging'],
  ['/dictionary', '/'],
  ['/word-link/:wordId', '/staging'],
  ['/bookshelf/scan-local', '/bookshelf'],
  ['/settings/study', '/settings'],
  ['/settings/reading', '/settings'],
  ['/settings/lookup-panel', '/settings/reading'],
  ['/settings/tts-models', '/settings/reading'],
  ['/settings/data', '/settings'],
  ['/settings/about', '/settings'],
  ['/settings/backups', '/settings/data'],
  ['/settings/trash', '/settings/data'],
  ['/settings/changelog', '/settings/about'],
  ['/settings/new-card-order', '/settings/study'],
  ['/settings/card-back-sections', '/settings/study'],
  ['/settings/account', '/settings'],
  ['/settings/account/security', '/settings/account'],
  ['/settings/account/reset', '/settings/account'],
  ['/migrate', '/'],
]

/** The known route pattern that a path belongs to, or null. */
export function matchRoutePattern(path: string): string | null {
  return matchRoute(path)?.[0] ?? null
}

/** The parent of a path, its parameters filled in; null for a tab root or an unknown path. */
export function parentRouteOf(path: string): string | null {
  const [pattern, parent] = matchRoute(path) ?? []
  if (!pattern || !parent) return null
  const names = segmentsOf(pattern)
  const values = segmentsOf(barePath(path))
  return parent.replace(/:\w+/g, (name) => values[names.indexOf(name)] ?? '')
}

/** True for a path that surely leads to a screen of this app. */
export function isSafeKnownPath(value: unknown): value is string {
  return isLocalPath(value) && !value.includes('..') && matchRoutePattern(value) !== null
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

function matchRoute(path: string) {
  const segments = segmentsOf(barePath(path))
  const matches = ([pattern]: readonly [string, string | null]) => {
    const wanted = segmentsOf(pattern)
    return (
      wanted.length === segments.length &&
      wanted.every((segment, at) => segment.startsWith(':') || segment === segments[at])
    )
  }
  return (
    ROUTE_PARENTS.find((entry) => !entry[0].includes(':') && matches(entry)) ??
    ROUTE_PARENTS.find((entry) => entry[0].includes(':') && matches(entry))
  )
}

function segmentsOf(path: string): string[] {
  return path.split('/').filter(Boolean)
}
