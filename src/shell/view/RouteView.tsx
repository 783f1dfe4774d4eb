import {
  type ReactNode,
  Suspense,
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { matchRoutes, type RouteObject, useLocation, useRoutes } from 'react-router-dom'
import { RouterSync } from '../../platform/navigation/RouterSync'
import { consumeReaderExit } from '../../platform/navigation/readerExit'
import type { RouteState } from '../../platform/navigation/routeStore'
import { matchRoute, ROUTES } from '../../platform/navigation/routes'
import { whenIdle } from '../../platform/prefetch/useIdleTask'
import { ErrorBoundary } from '../ErrorBoundary'
import { AwaitedPageBar } from './AwaitedPageBar'
import { whenPageHasContent } from './pageContent'
import { usePageFocus } from './pageFocus'
import { preloadScreen, Screen } from './Screen'
import { ROUTED_SCREENS, TAB_PAGES } from './screens'
import { TabLayout } from './TabLayout'
import { TabPageLayer } from './TabPageLayer'
import { useTabFade } from './tabFade'
import { useTabWarmUp } from './tabWarmUp'
import {
  playReaderExit,
  playTransition,
  READER_EXIT_ARRIVAL,
  stopTransition,
  transitionKind,
} from './transitions'
import './routeView.css'

const NEXT_TAB_WITHIN_MS = 200

// They are always mounted, so one that cannot be drawn must not take the whole app along.
const tabPages = TAB_PAGES.map((entry) => ({
  path: entry.path,
  page: (
    <PageErrorBoundary>
      <Screen entry={entry} />
    </PageErrorBoundary>
  ),
}))
const routes: RouteObject[] = ROUTED_SCREENS.map((entry) => ({
  path: entry.path,
  element: <Screen entry={entry} />,
}))

/** Turns the current location into what the user sees: the living tab pages, or a screen above them. */
export function RouteView() {
  const location = useLocation()
  const { pathname } = location
  const contentRef = useRef<HTMLDivElement>(null)
  const layers = useRef(new Map<string, HTMLElement>())
  const [registerEl] = useState(() => (path: string, element: HTMLElement | null) => {
    if (element) layers.current.set(path, element)
    else layers.current.delete(path)
  })
  const { fade, startFade } = useTabFade(layers)
  const tab = currentTab(pathname, location.state)
  const mounted = useMountedTabs(tab)
  useTabWarmUp(layers, pathname)
  usePageTransition(contentRef, pathname, startFade)
  usePageFocus(contentRef)
  usePageTitle(pathname)

  return (
    <TabLayout>
      <div
        ref={contentRef}
        className="route-content"
        data-route-content=""
        onAnimationEnd={(event) => {
          if (event.target === event.currentTarget && event.animationName === READER_EXIT_ARRIVAL) {
            event.currentTarget.style.animation = ''
          }
        }}
      >
        <RouterSync />
        {tabPages.map(({ path, page }) => (
          <TabPageLayer
            key={path}
            path={path}
            visible={[tab, fade?.from, fade?.to].includes(path)}
            ariaHidden={path !== tab}
            zIndex={zIndexIn(fade, path)}
            registerEl={registerEl}
          >
            {mounted.has(path) && page}
          </TabPageLayer>
        ))}
        <Suspense fallback={<AwaitedPageBar />}>
          {matchRoutes(routes, location) && <RoutedScreen />}
        </Suspense>
      </div>
    </TabLayout>
  )
}

function RoutedScreen() {
  return (
    <div className="routed-screen">
      <PageErrorBoundary>{useRoutes(routes)}</PageErrorBoundary>
    </div>
  )
}

/** Tries a failed page again after every change of route, which a tab page would not notice. */
function PageErrorBoundary({ children }: { children: ReactNode }) {
  return <ErrorBoundary path={useLocation().pathname}>{children}</ErrorBoundary>
}

/** The tab page in view; a word link opened from the notebook lies above it. */
function currentTab(pathname: string, state: RouteState | null): string | undefined {
  if (pathname.startsWith(ROUTES.wordLink('')) && state?.word) return ROUTES.staging
  return TAB_PAGES.find(({ path }) => path === pathname)?.path
}

/** The page in view comes first; once it stands, the other tab pages follow one by one, for good. */
function useMountedTabs(current: string | undefined): ReadonlySet<string> {
  const [mounted, setMounted] = useState<ReadonlySet<string>>(() => new Set())
  if (current !== undefined && !mounted.has(current)) setMounted(new Set([...mounted, current]))
  useEffect(() => {
    let unmounted = false
    let cancel = whenPageHasContent(() => mountFrom(0))
    function mountFrom(index: number) {
      const entry = TAB_PAGES[index]
      if (!entry || unmounted) return
      cancel = whenIdle(async () => {
        const loaded = await preloadScreen(entry)
        if (loaded) startTransition(() => setMounted((paths) => new Set([...paths, entry.path])))
        mountFrom(index + 1)
      }, NEXT_TAB_WITHIN_MS)
    }
    return () => {
      unmounted = true
      cancel()
    }
  }, [])
  return mounted
}

/** Plays the arrival of each new path before it is painted; a new query or state plays nothing. */
function usePageTransition(
  contentRef: React.RefObject<HTMLDivElement | null>,
  pathname: string,
  startFade: (from: string, to: string) => void,
): void {
  const shownPath = useRef(pathname)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new path starts a transition
  useLayoutEffect(() => {
    const content = contentRef.current
    const from = shownPath.current
    if (!content || from === pathname) return
    shownPath.current = pathname
    if (consumeReaderExit()) playReaderExit(content)
    else playTransition(content, transitionKind(from, pathname))
    startFade(from, pathname)
  }, [pathname])
  useEffect(() => {
    const content = contentRef.current
    return () => {
      if (content) stopTransition(content)
    }
  }, [contentRef])
}

function usePageTitle(pathname: string): void {
  useLayoutEffect(() => {
    const title = matchRoute(pathname)?.route.title
    document.title = title ? `${title} · Vantrel` : 'Vantrel'
  }, [pathname])
}

function zIndexIn(fade: { from: string; to: string } | null, path: string): number | undefined {
  if (path === fade?.to) return 2
  return path === fade?.from ? 1 : undefined
}
