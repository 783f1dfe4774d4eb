/*
 * Draws one batch as a button with its kind and change, which opens to show its first words. The
 * card keeps no state: the caller decides whether it is expanded or revealed and acts on onToggle.
 * Longer batches link to their own page.
 */
import { Link } from 'react-router-dom'
import type { VocabChangeBatch } from '../../db/database'
import { ROUTES } from '../../platform/navigation/routes'
import { Icon } from '../../ui/icons/Icon'
import { formatCount } from '../../utils/text/formatCount'
import { BatchChange, BatchWords } from './BatchFigures'
import { formatNetChange, vocabLogKind } from './batchDisplay'

interface VocabChangeBatchCardProps {
  batch: VocabChangeBatch
  expanded: boolean
  /**
   * Passed on as a data attribute for the style sheet.
   */
  revealed: boolean
  onToggle: () => void
}

/**
 * Also decides on the link: a batch of 11 words gets one, a batch of 10 does not. The test uses
 * the batch's count, not the length of its word list.
 */
const WORDS_IN_CARD = 10

export function VocabChangeBatchCard({
  batch,
  expanded,
  revealed,
  onToggle,
}: VocabChangeBatchCardProps) {
  const { label, color, icon } = vocabLogKind(batch.changeType)
  return (
    <div className="inset-grouped vlog-card" data-revealed={revealed}>
      <button type="button" aria-expanded={expanded} onClick={onToggle}>
        <span className="vlog-kind" style={{ color: `var(${color})` }}>
          <Icon name={icon} size={16} />
        </span>
        <span className="row-main row-title">{label}</span>
        <span className="vlog-change num">
          <BatchChange batch={batch} format={formatNetChange} />
        </span>
        <Icon name="chevron-down" className="chevron" />
      </button>
      {expanded && (
        <div className="vlog-card-body">
          <BatchWords batch={batch} limit={WORDS_IN_CARD} />
          {batch.count > WORDS_IN_CARD && (
            <Link className="t-sub" to={ROUTES.vocabChangeLogDetail(batch.id)}>
              查看全部 {formatCount(batch.count)} 词 →
            </Link>
          )}
        </div>
      )}
    </div>
  )
}
