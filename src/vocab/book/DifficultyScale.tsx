/*
 * Draws a book's difficulty from figures that the caller has already worked out, and keeps no
 * state of its own. The level is spread over a row of cells, the exam name is looked up from the
 * required vocabulary, and short samples get a badge.
 */
import type { CSSProperties } from 'react'
import { clamp } from '../../utils/clamp'
import { classNames } from '../../utils/classNames'
import { formatCount } from '../../utils/text/formatCount'
import { examBandForVocab } from './bookDifficulty'
import './difficultyScale.css'

interface DifficultyScaleProps {
  level: number
  /**
   * Null leaves out the whole exam block.
   */
  requiredVocab: number | null
  /**
   * Without it no badge is shown, however short the book; exactly 5000 tokens get none either.
   */
  totalTokens?: number
  size?: 'compact' | 'full'
  className?: string
}

const CELLS = 10
const RELIABLE_FROM_TOKENS = 5000

/** A book's level as ten cells, with the exam and the vocabulary that it takes to read it. */
export function DifficultyScale({
  level,
  requiredVocab,
  totalTokens,
  size = 'compact',
  className,
}: DifficultyScaleProps) {
  return (
    <div className={classNames('kendu', className)} data-size={size}>
      <div className="kendu-level">
        <b className="num">{level.toFixed(1)}</b> <span className="t-note muted">啃度</span>
        <div className="kendu-cells" data-kendu-scale="">
          {Array.from({ length: CELLS }, (_, cell) => {
            // Level 5.9 fills cells 0 to 4 fully, cell 5 to 90 % and the rest not at all. From
            // level 10 on every cell is full, so 10.9 differs only in the printed number.
            const fill = Math.round(clamp(level - cell, 0, 1) * 100)
            // The cast is needed because CSSProperties has no custom properties.
            const style = { '--fill': `${fill}%` } as CSSProperties
            return <i key={cell} data-kendu-fill={fill} style={style} />
          })}
        </div>
      </div>
      {requiredVocab !== null && (
        <div className="kendu-need">
          <b>{examBandForVocab(requiredVocab).label}</b>
          <span className="muted num">词汇量 {formatCount(requiredVocab)} 起</span>
        </div>
      )}
      {totalTokens !== undefined && totalTokens < RELIABLE_FROM_TOKENS && (
        <span className="badge">样本偏短</span>
      )}
    </div>
  )
}
