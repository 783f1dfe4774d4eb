import { useSyncExternalStore } from 'react'
import type { UpdateInfo } from './updateFeed'

// What the last check found; the prompt, the settings and the about page follow it.
let current: UpdateInfo | null = null
const listeners = new Set<() => void>()

export function setUpdateInfo(info: UpdateInfo | null): void {
  if (info === current) return
  current = info
  for (const listener of [...listeners]) listener()
}

/** The newer build that is on offer, or null. */
export function getUpdateInfo(): UpdateInfo | null {
  return current
}

export function subscribeUpdateInfo(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function useUpdateInfo(): UpdateInfo | null {
  return useSyncExternalStore(subscribeUpdateInfo, getUpdateInfo)
}
