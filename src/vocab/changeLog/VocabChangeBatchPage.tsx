/*
 * Shows a single batch, found by the id in the route, with its summary and all its words. The read
 * has three outcomes that the page tells apart: undefined while it is pending or has failed, null
 * when there is no such batch, and the batch itself. Words are drawn in steps as the reader nears
 * the end, since a batch may hold very many.
 */
import { useCallback, useState } from 'react'
import { useParams } from 'react-router-dom'
import { getBatchById, type VocabChangeBatch } from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useNearView } from '../../ui/useNearView'
import { parseJsonRecord } from '../../utils/json'
import { formatCount } from '../../utils/text/formatCount'
import { formatFullDateTime } from '../../utils/time/dateText'
import { VocabPage } from '../VocabPage'
import { BatchChange, BatchWords } from './BatchFigures'
import { formatBatchChange, vocabLogKind } from './batchDisplay'
import { PendingRead } from './ChangeLogViews'
import { useLogRead } from './useLogRead'
import './changeLog.css'

/** Words shown at first, and added whenever their end comes near. */
const BATCH_WORDS_STEP = 200
/**
 * Asks for the next step before the end is in sight.
 */
const MORE_WORDS_MARGIN_PX = 300

export function VocabChangeBatchPage() {
  // A missing or non-numeric parameter becomes NaN, which the integer test below stops before it
  // reaches the database.
  const id = Number(useParams().batchId)
  // The closing "|| null" turns both a bad id and a batch that is not found into null. Without it
  // they would look like a read that has not finished, and the page would wait for good.
  const {
    value: batch,
    failed,
    retry,
  } = useLogRead(
    useCallback(async () => (Number.isInteger(id) && (await getBatchById(id))) || null, [id]),
  )
  useHardwareBack(ROUTES.vocabChangeLog)
  return (
    <VocabPage
      title={batch ? vocabLogKind(batch.changeType).label : '批次详情'}
      onBack={() => goBackTo(ROUTES.vocabChangeLog)}
      className="vlog"
    >
      {batch === undefined && <PendingRead failed={failed} onRetry={retry} />}
      {batch === null && <StateMessage icon="search" title="未找到该记录" />}
      {batch && (
        <>
          <BatchSummary batch={batch} />
          {!!batch.lemmas?.length && <AllWords key={batch.id} batch={batch} />}
        </>
      )}
    </VocabPage>
  )
}

function BatchSummary({ batch }: { batch: VocabChangeBatch }) {
  // Metadata that yields no record gives an empty object, so the baseline line is left out. It is
  // compared with undefined because a baseline of 0 is valid and must show.
  const { from, to } = parseJsonRecord(batch.meta) ?? {}
  return (
    <section className="card vlog-summary num">
      <p className="vlog-change t-figure">
        <BatchChange batch={batch} format={formatBatchChange} />
      </p>
      <div className="t-sub muted">
        <h2>
          {vocabLogKind(batch.changeType).label} · {formatCount(batch.count)} 词
        </h2>
        <p>{formatFullDateTime(batch.timestamp)}</p>
        {from !== undefined && to !== undefined && <p>{`基线 ${from} → ${to}`}</p>}
        <p>变更后总量：{formatCount(batch.totalAfter)}</p>
      </div>
    </section>
  )
}

function AllWords({ batch }: { batch: VocabChangeBatch }) {
  // The caller sets the batch's id as key, so another batch starts again from the first step.
  const [limit, setLimit] = useState(BATCH_WORDS_STEP)
  const total = batch.lemmas?.length ?? 0
  // With 450 words the limit goes 200, 400, 600. At 600 it has passed the total, the callback
  // becomes undefined and growth stops; the footer then gives the total instead of the progress.
  const showMore = limit < total ? () => setLimit(limit + BATCH_WORDS_STEP) : undefined
  const footerRef = useNearView<HTMLParagraphElement>(MORE_WORDS_MARGIN_PX, showMore, limit)
  return (
    <>
      <section className="card">
        <BatchWords batch={batch} limit={limit} />
      </section>
      <p ref={footerRef} className="vlog-end t-small muted num">
        {limit < total
          ? `已显示 ${formatCount(limit)} / ${formatCount(total)} 词`
          : `共 ${formatCount(total)} 词`}
      </p>
    </>
  )
}
