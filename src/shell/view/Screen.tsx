import { use } from 'react'
import { type ScreenCode, screenCode } from './screenCode'
import { ROUTED_SCREENS, type ScreenEntry, TAB_PAGES } from './screens'

const codes = new Map<string, ScreenCode>()
for (const { path, load } of [...TAB_PAGES, ...ROUTED_SCREENS]) {
  if (load) codes.set(path, screenCode(load))
}

/** Draws what stands at a route. */
export function Screen({ entry }: { entry: ScreenEntry }) {
  return entry.Component ? <entry.Component /> : <ScreenOnDemand code={codes.get(entry.path)!} />
}

/**
 * Loaded code is drawn in the same frame as any other component. Until then the router's transition
 * keeps the former page in view, except after the browser's Back and Forward.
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
