import { parseJsonRecord } from '../../utils/json'

/** What the user was about to do when asked to sign in. */
interface PendingAction {
  kind: 'tts' | 'story'
  /** For "tts": the book to listen to. */
  bookId?: number
  at: number
}

const STORAGE_KEY = 'nuvik_pending_action_v1'
const LIFE_MS = 10 * 60_000

/** Stands in where session storage is not available. */
let remembered: PendingAction | null = null

export function rememberPendingAction(kind: PendingAction['kind'], bookId?: number): void {
  keep({ kind, bookId, at: Date.now() })
}

/** Returns the action and clears it; an action of another kind or for another book stays. */
export function takePendingAction(
  kind: PendingAction['kind'],
  bookId?: number,
): PendingAction | null {
  const action = readStored() ?? remembered
  if (!action) return null
  const isExpired = Date.now() - action.at > LIFE_MS
  const isMeant = action.kind === kind && (kind !== 'tts' || action.bookId === bookId)
  if (isExpired || isMeant) keep(null)
  return isMeant && !isExpired ? action : null
}

function keep(action: PendingAction | null): void {
  remembered = action
  try {
    if (action) sessionStorage.setItem(STORAGE_KEY, JSON.stringify(action))
    else sessionStorage.removeItem(STORAGE_KEY)
  } catch {
    // It then lasts only until the page is loaded again.
  }
}

function readStored(): PendingAction | null {
  try {
    const { kind, bookId, at } = parseJsonRecord(sessionStorage.getItem(STORAGE_KEY)) ?? {}
    if (typeof at !== 'number' || (kind !== 'tts' && kind !== 'story')) return null
    return { kind, at, bookId: typeof bookId === 'number' ? bookId : undefined }
  } catch {
    return null
  }
}
