import {
  CONFIRM_CHANGE_TYPES,
  type NewRecord,
  type VocabChangeBatch,
  type VocabChangeSource,
} from '../../db/database'
import { KNOWN_STATUSES, type WordStatus } from '../known/wordStatus'
import { sum } from '../numbers'

export interface StatusChange {
  lemma: string
  newStatus: WordStatus
  direction: VocabChangeBatch['direction']
  /** 0 for a word that was known before and after, or neither. */
  totalChange: number
  /** Without one, the change moves the total but gets no batch. */
  source?: VocabChangeSource
}

/** The running total after some of the changes. */
interface TotalStep {
  timestamp: number
  totalAfter: number
  changes: StatusChange[]
}

/** The statuses that no event causes have no source. */
const STATUS_SOURCE: Partial<Record<WordStatus, VocabChangeSource>> = {
  newMastered: 'review',
  reMastered: 'review',
  again: 'review',
  readingRecognized: 'reading',
  readingConfirmed: 'reading',
  readingPenalty: 'reading',
  spotCheckConfirmed: 'spot_check',
  spotCheckCorrected: 'spot_check',
}

const HOUR_MS = 3_600_000

export function diffStatuses(
  stored: Record<string, unknown>,
  current: ReadonlyMap<string, WordStatus>,
): StatusChange[] {
  const changes: StatusChange[] = []
  for (const [lemma, newStatus] of current) {
    const oldStatus = Object.hasOwn(stored, lemma) ? (stored[lemma] as WordStatus) : 'unknown'
    if (oldStatus === newStatus || isMoveOfBaseline(oldStatus, newStatus)) continue
    const source = STATUS_SOURCE[newStatus]
    const wasKnown = KNOWN_STATUSES.has(oldStatus)
    const totalChange = Number(KNOWN_STATUSES.has(newStatus)) - Number(wasKnown)
    const loss = wasKnown ? -1 : 0
    const direction = CONFIRM_CHANGE_TYPES.has(newStatus) ? 1 : loss
    changes.push({ lemma, newStatus, direction, totalChange, source })
  }
  return changes
}

/** Only another estimate turns one of these into the other, and the test has a batch of its own. */
function isMoveOfBaseline(...statuses: [WordStatus, WordStatus]): boolean {
  return statuses.includes('default') && statuses.includes('unknown')
}

/**
 * The way to the present total, oldest first: one step for all spot-check answers and one for each
 * other status and hour.
 */
export function groupChanges(
  changes: StatusChange[],
  timeOf: (lemma: string) => number,
  totalKnown: number,
): TotalStep[] {
  const groups = new Map<string, StatusChange[]>([['spot_check', []]])
  for (const change of changes) {
    const { source, newStatus, lemma } = change
    const hour = Math.floor(timeOf(lemma) / HOUR_MS)
    const key = source === 'spot_check' ? source : `${newStatus}:${hour}`
    const group = groups.get(key)
    if (group) group.push(change)
    else groups.set(key, [change])
  }
  let total = totalKnown - totalChangeOf(changes)
  return [...groups.values()]
    .filter((group) => group.length > 0)
    .map((group) => ({
      changes: group,
      timestamp: group.reduce((latest, { lemma }) => Math.max(latest, timeOf(lemma)), 0),
    }))
    .sort((a, b) => a.timestamp - b.timestamp)
    .map((step) => {
      total += totalChangeOf(step.changes)
      return { ...step, totalAfter: total }
    })
}

/** The batch that shows a step to the user; none for changes without a source. */
export function batchesOf({
  timestamp,
  totalAfter,
  changes,
}: TotalStep): NewRecord<VocabChangeBatch>[] {
  const { source } = changes[0]!
  if (!source) return []
  const description = describeChanges(changes)
  const totalChange = totalChangeOf(changes)
  return [
    {
      timestamp,
      source,
      lemmas: changes.map(({ lemma }) => lemma),
      count: changes.length,
      totalAfter,
      ...description,
      ...(totalChange !== description.netChange && { meta: JSON.stringify({ totalChange }) }),
    },
  ]
}

function totalChangeOf(changes: StatusChange[]): number {
  return sum(changes.map(({ totalChange }) => totalChange))
}

function describeChanges(
  changes: StatusChange[],
): Pick<VocabChangeBatch, 'changeType' | 'direction' | 'netChange' | 'lemmaKnown'> {
  const { source, newStatus, direction } = changes[0]!
  if (source !== 'spot_check') {
    return { changeType: newStatus, direction, netChange: changes.length * direction }
  }
  const lemmaKnown = changes.map((change) => change.newStatus === 'spotCheckConfirmed')
  const netChange = lemmaKnown.filter(Boolean).length - changes.length
  return { changeType: 'spotCheck', lemmaKnown, direction: netChange < 0 ? -1 : 1, netChange }
}
