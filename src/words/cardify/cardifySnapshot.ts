import type { StagedWord } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'
import { type CardifyPlace, type CardifyVisit, placeOf } from './cardifyVisit'

/** The list is shorter when it is read again, so the word is kept beside its index. */
type CardifySnapshot = CardifyPlace & { wordId?: unknown }

const SNAPSHOT_KEY = 'cardify_snapshot'

export function saveCardifySnapshot(visit: CardifyVisit): void {
  const snapshot: CardifySnapshot = { ...placeOf(visit), wordId: visit.words[visit.index]?.id }
  withSession((storage) => storage.setItem(SNAPSHOT_KEY, JSON.stringify(snapshot)))
}

export function clearCardifySnapshot(): void {
  withSession((storage) => storage.removeItem(SNAPSHOT_KEY))
}

/** Where a visit begins: at the word asked for, else where the last one was left. */
export function findStartPlace(words: StagedWord[], focusWordId: unknown): CardifyPlace {
  const snapshot = readCardifySnapshot()
  const indexOf = (wordId: unknown) => words.findIndex(({ id }) => id === wordId)
  const focused = indexOf(focusWordId)
  if (focused >= 0 || !snapshot) {
    return { index: Math.max(focused, 0), createdCount: 0, skippedCount: 0 }
  }
  const index = [indexOf(snapshot.wordId), snapshot.index].find((at) => words[at]) ?? 0
  return placeOf({ ...snapshot, index })
}

function readCardifySnapshot(): CardifySnapshot | null {
  const stored = parseJsonRecord(withSession((storage) => storage.getItem(SNAPSHOT_KEY)))
  if (typeof stored?.index !== 'number') return null
  const count = (value: unknown) => (typeof value === 'number' ? value : 0)
  return {
    index: stored.index,
    wordId: stored.wordId,
    createdCount: count(stored.createdCount),
    skippedCount: count(stored.skippedCount),
  }
}

/** Without session storage a visit simply starts at its first word. */
function withSession<Result>(work: (storage: Storage) => Result): Result | undefined {
  try {
    return work(sessionStorage)
  } catch {
    return undefined
  }
}
