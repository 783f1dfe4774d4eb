import { parseJson } from '../json'

/** What a former visit left for the first frame; null when there is nothing usable. */
export function readCachedJson(key: string): unknown {
  try {
    return parseJson(localStorage.getItem(key)) ?? null
  } catch {
    return null
  }
}

/** Keeps a value for the next visit, if the browser lets us. */
export function writeCachedJson(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // The first frame of the next visit is empty, no more.
  }
}

export function removeCachedJson(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // Storage that cannot be reached is not read either.
  }
}
