/*
 * Draws the figures and words of change batches in their colours, for the cards, the batch page
 * and the calendar. Every coloured piece goes through Tinted, which takes the name of a style
 * variable. A batch that spotCheckParts can split gets two figures, any other a single one in the
 * caller's format.
 */
import type { ReactNode } from 'react'
import { spotCheckParts, type VocabChangeBatch } from '../../db/database'
import { formatCount, formatSigned } from '../../utils/text/formatCount'
import { batchColor, signColor } from './batchDisplay'

/**
 * Keyed by a batch's direction; the brackets are needed because a negative number cannot be a
 * plain property name.
 */
const DIRECTION_MARKS = { 1: '+', 0: '·', [-1]: '−' }

export function SignedFigure({ value }: { value: number }) {
  return <Tinted color={signColor(value)}>{formatSigned(value)}</Tinted>
}

interface BatchChangeProps {
  batch: VocabChangeBatch
  format: (batch: VocabChangeBatch) => string
}

/** A batch's change; that of a spot check in two parts, its confirmations and its corrections. */
export function BatchChange({ batch, format }: BatchChangeProps) {
  // With 3 confirmations and no corrections this shows "+3" and a hidden "−0". The hidden half
  // still takes up its width, and the dot appears only when both halves count.
  const parts = spotCheckParts(batch)
  if (!parts) return <Tinted color={batchColor(batch)}>{format(batch)}</Tinted>
  const { confirm, correct } = parts
  return (
    <>
      <Tinted color="--primary" blank={confirm === 0}>
        +{formatCount(confirm)}
      </Tinted>
      {confirm > 0 && correct > 0 && <span className="muted">·</span>}
      <Tinted color="--rose" blank={correct === 0}>
        −{formatCount(correct)}
      </Tinted>
    </>
  )
}

/** The first words of a batch, each marked as gained or lost. */
export function BatchWords({ batch, limit }: { batch: VocabChangeBatch; limit: number }) {
  // The index ties a word to its entry in lemmaKnown, so both arrays must keep the same order.
  // Words serve as keys and should not repeat within a batch.
  return (
    <ul className="vlog-words">
      {batch.lemmas?.slice(0, limit).map((lemma, i) => (
        <li key={lemma}>
          <WordMark batch={batch} known={batch.lemmaKnown?.[i]} />
          <span lang="en">{lemma}</span>
        </li>
      ))}
    </ul>
  )
}

function WordMark({ batch, known }: { batch: VocabChangeBatch; known?: boolean }) {
  // Without an entry of its own, a word takes the direction and colour of the whole batch. A false
  // entry is a real answer, hence the test for undefined.
  if (known === undefined) {
    return <Tinted color={batchColor(batch)}>{DIRECTION_MARKS[batch.direction]}</Tinted>
  }
  return <Tinted color={known ? '--primary' : '--rose'}>{known ? '+' : '−'}</Tinted>
}

interface TintedProps {
  /** A style variable. */
  color: string
  /** Keeps its place without being seen. */
  blank?: boolean
  children: ReactNode
}

function Tinted({ color, blank, children }: TintedProps) {
  return (
    <span style={{ color: `var(${color})`, visibility: blank ? 'hidden' : undefined }}>
      {children}
    </span>
  )
}
