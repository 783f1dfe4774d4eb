import { use } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { useIsCurrentPath } from '../../platform/navigation/routeStore'
import { SubPageHeader, TabPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { type ScreenCode, screenCode } from './screenCode'
import { ROUTED_SCREENS, type ScreenEntry, TAB_PAGES } from './screens'
import { tabIndexOf } from './tabs'

const codes = new Map<string, ScreenCode>()
for (const { path, load } of [...TAB_PAGES, ...ROUTED_SCREENS]) {
  if (load) codes.set(path, screenCode(load))
}

/** Draws what stands at a route. */
export function Screen({ entry }: { entry: ScreenEntry }) {
  if (entry.Component) return <entry.Component />
  const code = codes.get(entry.path)
  return code ? (
    <ScreenOnDemand code={code} />
  ) : (
    <ComingScreen path={entry.path} title={entry.title ?? ''} />
  )
}

/**
 * Loaded code is drawn in the same frame as any other component; until then the router's transition
 * keeps the former page in view, so no screen needs a placeholder.
 */
export function ScreenOnDemand({ code }: { code: ScreenCode }) {
  const Component = use(code.request())
  return <Component />
}

/** Loads a screen's code ahead of use; false when it cannot be had now. */
export async function preloadScreen({ path }: ScreenEntry): Promise<boolean> {
  try {
    await codes.get(path)?.request()
    return true
  } catch {
    return false
  }
}

/** Loads every screen's code, one after the other; true when all of it is there. */
export async function preloadScreens(): Promise<boolean> {
  let complete = true
  for (const entry of [...TAB_PAGES, ...ROUTED_SCREENS]) {
    complete = (await preloadScreen(entry)) && complete
  }
  return complete
}

function ComingScreen({ path, title }: { path: string; title: string }) {
  const isTab = tabIndexOf(path) >= 0
  return (
    <div className="page">
      {isTab ? <TabPageHeader title={title} /> : <ComingBar path={path} title={title} />}
      <main className="page-body">
        <StateMessage icon="clock" title="这个页面还没有做好" />
      </main>
    </div>
  )
}

function ComingBar({ path, title }: { path: string; title: string }) {
  // A page that stays mounted while it is hidden must leave the back button alone.
  const hidden = !useIsCurrentPath(path) && TAB_PAGES.some((entry) => entry.path === path)
  const { goBack } = useBackTarget({ enabled: !hidden })
  return <SubPageHeader title={title} onBack={goBack} />
}
