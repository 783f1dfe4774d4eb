import { useSyncExternalStore } from 'react'
import { createEmitter, createStore } from '../../utils/store'
import { useStore } from '../../utils/useStore'

/** The object that travels with a navigation; each screen reads the keys it knows. */
export interface RouteState {
  /** Path to return to. */
  from?: string
  [key: string]: unknown
}

export interface NavigateOptions {
  /** Replaces the current history entry instead of adding one. */
  replace?: boolean
  state?: unknown
}

type Navigator = (path: string, options?: NavigateOptions) => void

// Mirrors the router's location for code that also runs while its screen is not the routed one.
let currentPath = pathOfUrl(globalThis.location?.href ?? '')
let currentState: RouteState | null = null
let navigator: Navigator | null = null
const changes = createEmitter()
/** Where the last navigation leads while its page is not in view yet, else null. */
const awaitedPath = createStore<string | null>(null)

export function setRoute(path: string, state: unknown = null): void {
  awaitedPath.set(null)
  const next = (state ?? null) as RouteState | null
  if (path === currentPath && next === currentState) return
  currentPath = path
  currentState = next
  changes.emit()
}

/** The current path without its query; empty until the router reports, when the page has no hash. */
export function getCurrentPath(): string {
  return currentPath
}

export function subscribeRoute(listener: () => void): () => void {
  return changes.subscribe(listener)
}

/** True while `path` is exactly the current one; the tab pages stay mounted and ask this. */
export function useIsCurrentPath(path: string): boolean {
  return useSyncExternalStore(subscribeRoute, () => currentPath === path)
}

export function useRouteState(): RouteState | null {
  return useSyncExternalStore(subscribeRoute, () => currentState)
}

/** The path of the page that is on its way, null when there is none; its code may take seconds. */
export function useAwaitedPath(): string | null {
  return useStore(awaitedPath)
}

export function registerNavigator(next: Navigator | null): void {
  navigator = next
  awaitedPath.set(null)
}

/**
 * Navigates from anywhere; does nothing before the router has mounted, nor when the same page is
 * already on its way.
 */
export function navigateTo(path: string, options?: NavigateOptions): void {
  if (!navigator || (path === awaitedPath.get() && !options?.replace)) return
  awaitedPath.set(path)
  navigator(path, options)
}

/** The browser's Back may lead to the page still in view, a change that the router never reports. */
export function stopAwaiting(): void {
  awaitedPath.set(null)
}

/** The path in a URL's hash: "…/#/deck/5?x=1#frag" gives "/deck/5", no hash at all gives "". */
export function pathOfUrl(href: string): string {
  const hash = href.indexOf('#')
  return hash < 0 ? '' : barePath(href.slice(hash + 1))
}

/** The path without query and fragment; "/" when nothing is left. */
export function barePath(path: string): string {
  return (path.split('?')[0] ?? '').split('#')[0] || '/'
}
