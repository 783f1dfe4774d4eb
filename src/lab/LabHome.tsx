/*
 * Shows the lab's start page, with the state of the word data, the buttons to start a test and to
 * export, and the earlier records. The history is read again at each render, so a newly saved
 * record appears once the page is rendered anew. A click on a row hands its record to `onOpen`.
 */
import { Button } from '../ui/controls/Button'
import { formatCount } from '../utils/text/formatCount'
import { BEYOND_TIER, TIER_DISPLAY_NAMES } from '../vocab/vocabTierEstimator'
import { exportLabHistory, readLabHistory } from './labHistory'
import type { LabData } from './labQuiz'
import {
  formatSize,
  type LabRecord,
  ROBUST_MODEL_CODE,
  readResult,
  TIER_MODEL_CODE,
} from './labRecord'

interface LabHomeProps {
  /** Both are missing while the words load. */
  data?: LabData
  /**
   * The start button is disabled without it, so no test can begin before there are words to ask.
   */
  onStart?: () => void
  onOpen: (record: LabRecord) => void
}

export function LabHome({ data, onStart, onOpen }: LabHomeProps) {
  // Puts the record that was stored last at the top. `reverse` changes the array itself, so this
  // relies on getting an array that nothing else uses.
  const history = readLabHistory().reverse()
  return (
    <>
      <header>
        <h1 className="t-title">词汇测试实验室</h1>
        <p className="lab-note t-small muted">
          {TIER_MODEL_CODE} 现行档位 vs {ROBUST_MODEL_CODE} 二值边界 · 同一份 40 题答案对比
        </p>
      </header>
      <section className="card lab-stack">
        <p className="t-sub sec" role="status">
          {data
            ? `数据就绪 · ${formatCount(Object.keys(data.table).length)} 词 · 档位索引已构建`
            : '加载数据中…'}
        </p>
        <Button variant="primary" disabled={!onStart} onClick={onStart}>
          开始测试（40 题）
        </Button>
        <Button onClick={exportLabHistory}>导出全部记录 JSON</Button>
      </section>
      {history.length > 0 && (
        <section>
          <h2 className="group-label">历史记录</h2>
          <div className="inset-grouped">
            {history.map((record, i) => (
              <HistoryRow key={i} record={record} onOpen={() => onOpen(record)} />
            ))}
          </div>
        </section>
      )}
    </>
  )
}

/**
 * A record with a comparison names the robust model and adds the size by the current one; a record
 * without it shows only the tier model. The size at the end is the headline's in both cases, and a
 * record without a finishing time is dated by its start.
 */
function HistoryRow({ record, onOpen }: { record: LabRecord; onOpen: () => void }) {
  const { headline, comparison } = readResult(record)
  // `??` rather than `||`, since tier 0 is a real tier and must not turn into `BEYOND_TIER`.
  const tierName = TIER_DISPLAY_NAMES[headline.boundaryTier ?? BEYOND_TIER]
  return (
    <button type="button" className="row" onClick={onOpen}>
      <span className="row-main">
        <span className="row-title num">{formatTime(record.finishedAt ?? record.startedAt)}</span>
        <span className="row-sub">
          {comparison
            ? `${ROBUST_MODEL_CODE} · ${tierName} · 现行 ${formatSize(comparison.current.estimateSize)}`
            : `${TIER_MODEL_CODE} · ${tierName}`}
        </span>
      </span>
      <span className="t-lead num">{formatSize(headline.estimateSize)}</span>
    </button>
  )
}

/** Such as "3/5 9:07". */
function formatTime(time: number): string {
  const date = new Date(time)
  const minutes = String(date.getMinutes()).padStart(2, '0')
  // `getMonth` counts from 0, so March gives 2 and is shown as 3. Hours and dates are those of the
  // device's time zone.
  return `${date.getMonth() + 1}/${date.getDate()} ${date.getHours()}:${minutes}`
}
