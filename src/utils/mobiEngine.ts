import { withTimeout } from './async'
import { fetchWithTimeout, SHORT_ANSWER_MS } from './network/request'

/** The reader's module for MOBI books, which the app also needs by itself: for import and analysis. */
const MOBI_ENGINE_PATH = '/tessary-js/src/mobi.js'

/** An older copy of the module may lack any of its functions. */
export type MobiEngine = Partial<typeof import('../../engine/src/mobi')>

/** Loads script modules at run time. */
export const moduleLoader = {
  load: (url: string): Promise<MobiEngine> => import(/* @vite-ignore */ url),
}

let shared: Promise<MobiEngine> | undefined

/** Loads the module once for all callers; after a failure the next call tries again. */
export function loadMobiEngine(): Promise<MobiEngine> {
  shared ??= load().catch((error) => {
    shared = undefined
    throw error
  })
  return shared
}

async function load(): Promise<MobiEngine> {
  try {
    return await importInTime(MOBI_ENGINE_PATH)
  } catch (error) {
    console.warn('[mobiEngine] direct import failed, falling back to blob module:', error)
    return importMobiEngineFromBlob()
  }
}

/** For web views that fetch the file but do not accept it as a module from its own URL. */
export async function importMobiEngineFromBlob(): Promise<MobiEngine> {
  const signal = AbortSignal.timeout(SHORT_ANSWER_MS)
  const response = await fetchWithTimeout(MOBI_ENGINE_PATH, { signal })
  if (!response.ok) throw new Error(`mobi engine fetch failed: ${response.status}`)
  const source = absolutizeModuleSpecifiers(await response.text())
  const url = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  try {
    return await importInTime(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** An import has no time limit of its own, and a silent server would hold it for minutes. */
function importInTime(url: string): Promise<MobiEngine> {
  return withTimeout(moduleLoader.load(url), SHORT_ANSWER_MS, () => {
    throw new Error('mobi engine import timed out')
  })
}

/** Relative references lead nowhere from an object URL, so they are written out in full. */
export function absolutizeModuleSpecifiers(source: string): string {
  const base = new URL(MOBI_ENGINE_PATH, location.origin)
  return source.replace(
    /\b(from\s*|import\s*(?:\(\s*)?)(["'])(\.\.?\/.*?)\2/g,
    (_, before, quote, path) => `${before}${quote}${new URL(path, base)}${quote}`,
  )
}
