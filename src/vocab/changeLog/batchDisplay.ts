import {
  changeOfTotal,
  isConfirmBatch,
  isFirstTest,
  type VocabChangeBatch,
  type VocabChangeSource,
} from '../../db/database'
import type { IconName } from '../../ui/icons/Icon'
import { formatCount, formatSigned } from '../../utils/text/formatCount'

/** The sources that the list can be narrowed to. */
export const VOCAB_LOG_FILTERS: readonly { source: VocabChangeSource; label: string }[] = [
  { source: 'review', label: '复习' },
  { source: 'reading', label: '阅读' },
  { source: 'spot_check', label: '体检' },
  { source: 'mle_test', label: '测试' },
]

interface VocabLogKind {
  label: string
  /** A style variable. */
  color: string
  icon: IconName
}

const VOCAB_LOG_KINDS: ReadonlyMap<string, VocabLogKind> = new Map<string, VocabLogKind>([
  ['newMastered', { label: '复习新增', color: '--primary', icon: 'plus' }],
  ['reMastered', { label: '复习恢复', color: '--primary', icon: 'refresh' }],
  ['again', { label: '复习扣除', color: '--rose', icon: 'minus' }],
  ['readingRecognized', { label: '阅读识别', color: '--primary', icon: 'book' }],
  ['readingConfirmed', { label: '阅读确认', color: '--primary', icon: 'check' }],
  ['readingPenalty', { label: '阅读收录', color: '--amber', icon: 'bookmark' }],
  ['spotCheckConfirmed', { label: '体检确认', color: '--primary', icon: 'target' }],
  ['spotCheckCorrected', { label: '体检修正', color: '--rose', icon: 'target' }],
  ['spotCheck', { label: '体检', color: '--primary', icon: 'target' }],
  ['mle_test', { label: '词汇测试', color: '--primary', icon: 'chart' }],
])

/** How a kind of change is shown; one that is not known goes by its own name. */
export function vocabLogKind(changeType: string): VocabLogKind {
  return (
    VOCAB_LOG_KINDS.get(changeType) ?? { label: changeType, color: '--text-muted', icon: 'info' }
  )
}

type Change = Pick<VocabChangeBatch, 'source' | 'changeType' | 'netChange'>

/** Only a change of what the user was thought to know takes the colour of a gain or a loss. */
export function batchColor(batch: Change): string {
  const isNeutral = batch.source === 'mle_test' || isConfirmBatch(batch)
  return signColor(isNeutral ? 0 : batch.netChange)
}

export function formatNetChange(batch: Change & Pick<VocabChangeBatch, 'count' | 'meta'>): string {
  if (isFirstTest(batch)) return formatCount(batch.count)
  return formatSigned(batch.source === 'mle_test' ? changeOfTotal(batch) : batch.netChange)
}

/** The change of the total; a batch that could not move it tells how many words it confirms. */
export function formatBatchChange(
  batch: Change & Pick<VocabChangeBatch, 'direction' | 'count' | 'meta'>,
): string {
  return batch.direction === 0 ? `✓ ${formatCount(batch.count)}` : formatNetChange(batch)
}

/** The style variable of a gain (1), a loss (-1) or neither. */
function directionColor(direction: number): string {
  if (direction === 1) return '--emerald'
  return direction === -1 ? '--rose' : '--primary'
}

export function signColor(change: number): string {
  return directionColor(Math.sign(change))
}
