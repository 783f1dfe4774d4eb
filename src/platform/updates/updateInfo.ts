import { createStore } from '../../utils/store'
import { useStore } from '../../utils/useStore'
import type { UpdateInfo } from './updateFeed'

/** The newer build that the last check found; the prompt, the settings and the about page follow it. */
const offered = createStore<UpdateInfo | null>(null)

export const setUpdateInfo = offered.set

export function useUpdateInfo(): UpdateInfo | null {
  return useStore(offered)
}
