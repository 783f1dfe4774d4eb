import {
  CONFIRM_CHANGE_TYPES,
  type NewRecord,
  type VocabChangeBatch,
  type VocabChangeSource,
} from '../../db/database'
import { KNOWN_STATUSES, type WordStatus } from '../known/wordStatus'

export interface StatusChange {
  lemma: string
  newStatus: WordStatus
  oldStatus: WordStatus
  direction: VocabChangeBatch['direction']
  /** False for a word that was known before and after. */
  countsTowardTotal: boolean
  source: VocabChangeSource
}

/** The statuses that no event causes have no source, and changes to them are not logged. */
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
    const source = STATUS_SOURCE[newStatus]
    if (!source) continue
    const oldStatus = Object.hasOwn(stored, lemma) ? (stored[lemma] as WordStatus) : 'unknown'
    if (oldStatus === newStatus) continue
    const wasKnown = KNOWN_STATUSES.has(oldStatus)
    const loss = wasKnown ? -1 : 0
    const direction = CONFIRM_CHANGE_TYPES.has(newStatus) ? 1 : loss
    const countsTowardTotal = !(wasKnown && KNOWN_STATUSES.has(newStatus))
    changes.push({ lemma, newStatus, oldStatus, direction, countsTowardTotal, source })
  }
  return changes
}

/** One batch for all spot-check answers and one for each other status and hour, oldest first. */
export function batchChanges(
  changes: StatusChange[],
  timeOf: (lemma: string) => number,
  startTotal: number,
): NewRecord<VocabChangeBatch>[] {
  const groups = new Map<string, StatusChange[]>([['spot_check', []]])
  for (const change of changes) {
    const { source, newStatus, lemma } = change
    const hour = Math.floor(timeOf(lemma) / HOUR_MS)
    const key = source === 'spot_check' ? source : `${newStatus}:${hour}`
    const group = groups.get(key)
    if (group) group.push(change)
    else groups.set(key, [change])
  }
  let total = startTotal
  return [...groups.values()]
    .filter((group) => group.length > 0)
    .map((group) => ({
      group,
      timestamp: group.reduce((latest, { lemma }) => Math.max(latest, timeOf(lemma)), 0),
    }))
    .sort((a, b) => a.timestamp - b.timestamp)
    .map(({ group, timestamp }) => {
      total += effectOnTotal(group)
      return {
        timestamp,
        source: group[0]!.source,
        lemmas: group.map(({ lemma }) => lemma),
        count: group.length,
        totalAfter: total,
        ...describeGroup(group),
      }
    })
}

/** Word by word, since a batch can hold words that were known before beside some that were not. */
function effectOnTotal(group: StatusChange[]): number {
  return group.reduce(
    (effect, { countsTowardTotal, direction }) => effect + (countsTowardTotal ? direction : 0),
    0,
  )
}

function describeGroup(
  group: StatusChange[],
): Pick<VocabChangeBatch, 'changeType' | 'direction' | 'netChange' | 'lemmaKnown'> {
  const { source, newStatus, direction } = group[0]!
  if (source !== 'spot_check') {
    return { changeType: newStatus, direction, netChange: group.length * direction }
  }
  const lemmaKnown = group.map((change) => change.newStatus === 'spotCheckConfirmed')
  const netChange = lemmaKnown.filter(Boolean).length - group.length
  return { changeType: 'spotCheck', lemmaKnown, direction: netChange < 0 ? -1 : 1, netChange }
}
