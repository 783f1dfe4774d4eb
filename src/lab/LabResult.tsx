/*
 * Shows the outcome of one test: the size, the boundary, the rates by tier and the answer counts,
 * with buttons to save, repeat or see the details. `readResult` decides how much appears. A record
 * with a comparison shows the figures of both models and a reference interval; one without it
 * shows the headline's figures and a note that there is no interval.
 */
import { Button } from '../ui/controls/Button'
import { percentOf } from '../ui/controls/Progress'
import { formatSigned } from '../utils/text/formatCount'
import {
  AnswerLevel,
  BEYOND_TIER,
  PSEUDOWORD_SLOTS,
  TIER_DISPLAY_NAMES,
  type TierSizeEstimate,
} from '../vocab/vocabTierEstimator'
import {
  ANSWER_LABELS,
  formatSize,
  type LabComparison,
  type LabItem,
  type LabRecord,
  ROBUST_MODEL_CODE,
  readResult,
  TIER_MODEL_CODE,
} from './labRecord'

interface LabResultProps {
  record: LabRecord
  onSave: () => void
  /** Missing while the words load. */
  onAgain?: () => void
  onDetail: () => void
}

export function LabResult({ record, onSave, onAgain, onDetail }: LabResultProps) {
  const { headline, comparison } = readResult(record)
  return (
    <>
      <section className="card lab-headline">
        <h1 className="t-small muted">
          {comparison ? `${ROBUST_MODEL_CODE} · 二值边界` : `${TIER_MODEL_CODE} · 现行档位`} ·
          已掌握词汇量
        </h1>
        <p className="t-figure num">{formatSize(headline.estimateSize)}</p>
        <p className="pill">{describeBoundary(headline)}</p>
        <p className="t-sub sec num">
          {comparison
            ? `参考区间: ${formatInterval(comparison.robust.ci95)}`
            : '旧记录：无参考区间（当时为硬编码 ±8%）'}
        </p>
      </section>
      <section className="card lab-stack">
        {comparison && <Sizes comparison={comparison} />}
        <Rates label="观测率" rates={headline.tierRates} />
        {comparison && (
          <>
            <Rates label="二值边界 effective" rates={comparison.robust.raw.effectiveRates} />
            <Rates label="现行 effective" rates={comparison.current.effectiveRates} />
          </>
        )}
      </section>
      <AnswerCounts items={record.items} />
      <div className="lab-stack">
        <Button variant="primary" onClick={onSave}>
          保存并返回
        </Button>
        <Button disabled={!onAgain} onClick={onAgain}>
          再测一次
        </Button>
        <Button variant="plain" onClick={onDetail}>
          查看逐词明细
        </Button>
      </div>
    </>
  )
}

function Sizes({ comparison: { robust, current, currentCI } }: { comparison: LabComparison }) {
  // Robust minus current, so 5200 against 5000 gives 200. The rounding comes before the choice of
  // the class: a difference of -0.3 becomes zero and counts as `lab-more`.
  const difference = Math.round(robust.estimateSize - current.estimateSize)
  return (
    <dl className="lab-sizes t-sub num">
      <dt>{ROBUST_MODEL_CODE} 二值边界</dt>
      <dd>{`${formatSize(robust.estimateSize)}（${formatInterval(robust.ci95)}）`}</dd>
      <dt>{TIER_MODEL_CODE} 现行档位</dt>
      <dd>{`${formatSize(current.estimateSize)}（${formatInterval(currentCI)}）`}</dd>
      <dt>差值</dt>
      <dd className={difference < 0 ? 'lab-less' : 'lab-more'}>{formatSigned(difference)} 词</dd>
    </dl>
  )
}

/**
 * The place of a rate in the list is its tier, so the list must start at tier 0 and leave no gaps.
 * Without rates only the label remains.
 */
function Rates({ label, rates = [] }: { label: string; rates?: number[] }) {
  // A no-break space keeps each rate beside its tier.
  const tiers = rates.map((rate, tier) => `${TIER_DISPLAY_NAMES[tier]}\u00a0${percentOf(rate)}%`)
  return (
    <p className="lab-note t-small muted num">
      {label}: {tiers.join(' · ')}
    </p>
  )
}

function AnswerCounts({ items }: { items: LabItem[] }) {
  // A hit is a pseudo word that was claimed as known.
  const hits = items.filter(({ isPseudo, answer }) => isPseudo && answer === AnswerLevel.Known)
  // The counts by level include the pseudo words, so a hit appears twice: once under the known
  // answers and once among the hits. The hits are set against the slots of a full test, not
  // against the pseudo words in this record.
  const figures = [
    ...Object.values(AnswerLevel).map((level) => ({
      label: ANSWER_LABELS[level],
      value: items.filter(({ answer }) => answer === level).length,
    })),
    { label: '伪词命中', value: `${hits.length}/${PSEUDOWORD_SLOTS.size}` },
  ]
  return (
    <dl className="card lab-counts">
      {figures.map(({ label, value }) => (
        <div key={label}>
          <dt className="t-small muted">{label}</dt>
          <dd className="t-title num">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * An estimate may lack these fields; it is then described as `BEYOND_TIER` with a progress of 0.
 */
function describeBoundary(estimate: Partial<TierSizeEstimate>): string {
  const { boundaryTier = BEYOND_TIER, boundaryProgress = 0 } = estimate
  const percent = percentOf(boundaryProgress)
  if (boundaryTier !== BEYOND_TIER) return `${TIER_DISPLAY_NAMES[boundaryTier]} ${percent}%`
  // There is no next tier to progress towards, so from 95 percent on the figure is dropped: 94
  // gives 高阶 94%, while 95 gives 高阶词表.
  return percent >= 95 ? '高阶词表' : `高阶 ${percent}%`
}

/**
 * Expects the lower bound first, as it does not sort them.
 */
function formatInterval([low, high]: [number, number]): string {
  return `${formatSize(low)}–${formatSize(high)}`
}
