import { liveQuery } from 'dexie'
import { readPackMediaMap } from '../../db/database'
import { createEmitter } from '../../utils/store'

/** File names by the number that a card pack calls them. */
export type MediaMap = ReadonlyMap<string, string>

let mediaMap: MediaMap = new Map()
let loading: Promise<void> | undefined
const changes = createEmitter()

/** What is known so far; empty before the first load. */
export function getMediaMap(): MediaMap {
  return mediaMap
}

/** Reads the map once, and again whenever an import or a restored backup stores another one. */
export async function loadMediaMap(): Promise<MediaMap> {
  loading ??= new Promise((resolve) => {
    liveQuery(readPackMediaMap).subscribe({
      next(map) {
        mediaMap = map
        resolve()
        changes.emit()
      },
      error: () => resolve(),
    })
  })
  await loading
  return mediaMap
}

export function subscribeMediaMap(listener: () => void): () => void {
  loadMediaMap()
  return changes.subscribe(listener)
}

/** The file behind a name in a card's HTML. */
export function mediaFileName(name: string, map: MediaMap): string {
  return (/^\d+$/.test(name) && map.get(name)) || name
}
