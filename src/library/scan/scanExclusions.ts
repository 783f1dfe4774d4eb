import type { ScannedBookFile } from '../../platform/nativeBridge'
import { parseJson } from '../../utils/json'

/** A file or folder that the user hid from the books found on the device. */
export interface ScanExclusion {
  type: 'file' | 'dir'
  /** Path below the scanned root, as `normalizeScanPath` writes it. */
  value: string
}

type ScannedPath = Pick<ScannedBookFile, 'relativePath'>

/** Reads the stored list; entries without a path are left out, repeated ones count once. */
export function parseScanExclusions(stored: string | null | undefined): ScanExclusion[] {
  const entries = parseJson(stored)
  const exclusions = new Map<string, ScanExclusion>()
  for (const entry of Array.isArray(entries) ? entries : []) {
    if (typeof entry?.value !== 'string') continue
    const type = entry.type === 'dir' ? 'dir' : 'file'
    const exclusion: ScanExclusion = { type, value: normalizeScanPath(entry.value) }
    const key = `${type}:${trimTrailingSlash(exclusion.value)}`
    if (exclusion.value && !exclusions.has(key)) exclusions.set(key, exclusion)
  }
  return [...exclusions.values()]
}

export function serializeExclusions(exclusions: ScanExclusion[]): string {
  return JSON.stringify(exclusions)
}

/** The same list when the path is hidden already; a folder takes the place of those inside it. */
export function addScanExclusion(
  exclusions: ScanExclusion[],
  { type, value }: ScanExclusion,
): ScanExclusion[] {
  const added: ScanExclusion = { type, value: normalizeScanPath(value) }
  const path = trimTrailingSlash(added.value)
  const isKnown = exclusions.some((other) => {
    const known = trimTrailingSlash(other.value)
    return other.type === type && (known === path || (type === 'dir' && isUnderDir(path, known)))
  })
  if (!path || isKnown) return exclusions
  const isInside = (other: ScanExclusion) =>
    type === 'dir' && other.type === 'dir' && isUnderDir(other.value, path)
  return [...exclusions.filter((other) => !isInside(other)), added]
}

export function removeExclusion(
  exclusions: ScanExclusion[],
  { type, value }: ScanExclusion,
): ScanExclusion[] {
  const path = trimTrailingSlash(normalizeScanPath(value))
  return exclusions.filter(
    (other) => other.type !== type || trimTrailingSlash(other.value) !== path,
  )
}

export function isExcluded(file: ScannedPath, exclusions: ScanExclusion[]): boolean {
  const path = normalizeScanPath(file.relativePath)
  return exclusions.some(({ type, value }) =>
    type === 'dir' ? isUnderDir(path, trimTrailingSlash(value)) : path === value,
  )
}

/** The folder of a file, or null for one at the top of the scanned root. */
export function parentDirOf(file: ScannedPath): string | null {
  const path = normalizeScanPath(file.relativePath)
  const end = path.lastIndexOf('/')
  return end < 0 ? null : path.slice(0, end)
}

/** The name of a file or folder without the way to it. */
export function lastPathSegment(path: string): string {
  return trimTrailingSlash(normalizeScanPath(path)).split('/').at(-1)!
}

/** With plain slashes and without one at the start. */
function normalizeScanPath(path: string): string {
  return path.trim().replaceAll('\\', '/').replace(/^\/+/, '')
}

function trimTrailingSlash(path: string): string {
  return path.length > 1 ? path.replace(/\/+$/, '') : path
}

function isUnderDir(path: string, dir: string): boolean {
  return path.startsWith(`${dir}/`)
}
