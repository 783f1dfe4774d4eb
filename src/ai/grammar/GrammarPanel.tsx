/*
 * Turns the state of a grammar analysis into what the reader sees: a hint, a request button, a
 * skeleton, an error or the finished cards. `GrammarPanel` settles whether AI is configured and
 * places the sentence switcher; `GrammarContent` then checks the statuses in turn and hands a
 * result to `GrammarResult`. Nothing here keeps state: choosing, requesting and retrying go out
 * through callbacks, and the view changes when new props come back.
 */
import type { ReactNode } from 'react'
import { Button } from '../../ui/controls/Button'
import { isGateErrorCode } from '../aiService'
import { AiSignInNotice } from '../lookupNotices'
import { GrammarResult } from './GrammarResult'
import { GRAMMAR_NEEDS_AI } from './grammarRequest'
import { type GrammarState, isFinalGrammarError } from './useGrammarAnalysis'
import './grammarPanel.css'

/** The choice among the sentences of a selection that has several. */
export interface SentenceOptions {
  count: number
  /**
   * Counts from zero; the switcher adds one for display, so index 0 of 3 reads 1/3.
   */
  index: number
  onSelect: (index: number) => void
}

export interface GrammarPanelProps extends GrammarState {
  /**
   * When false, a hint replaces the whole panel, the sentence switcher included.
   */
  configured: boolean
  sentence: string
  sentenceOptions?: SentenceOptions | null
  /** Left out by a caller that asks for the analysis by itself. */
  onRequest?: () => void
  onRetry?: () => void
  /**
   * Also makes the result caption its summary card.
   */
  hideSourceSentence?: boolean
  /** The cards' grounds fade in once this is set. */
  panelEntered?: boolean
}

/** The grammar analysis of one sentence, in whichever state it is. */
export function GrammarPanel(props: GrammarPanelProps) {
  // Callers without an entrance animation leave `panelEntered` out and get the grounds at once.
  const { configured, sentenceOptions, panelEntered = true } = props
  if (!configured) return <Hint>{GRAMMAR_NEEDS_AI}</Hint>
  return (
    <div className="grammar-panel" data-entered={panelEntered}>
      {/* Also above a failure, which must not bar the way to the other sentences. */}
      {sentenceOptions && <SentenceSwitcher {...sentenceOptions} />}
      <GrammarContent {...props} />
    </div>
  )
}

function GrammarContent(props: GrammarPanelProps) {
  const {
    status,
    result,
    errorCode,
    sentence,
    hideSourceSentence = false,
    onRequest,
    onRetry,
  } = props
  // Shared by the idle and the finished view; when the sentence is hidden this is `false`, which
  // React renders as nothing.
  const source = !hideSourceSentence && (
    <p className="grammar-source" lang="en">
      {sentence}
    </p>
  )
  // Idle with `onRequest` waits for a tap. Without it the caller starts the analysis itself, so
  // idle falls through to the skeleton as if already loading.
  if (status === 'idle' && onRequest) {
    return (
      <>
        {props.sentenceOptions && source}
        <Button onClick={() => onRequest()}>分析这句</Button>
      </>
    )
  }
  if (status === 'idle' || status === 'loading') return <GrammarSkeleton />
  if (status === 'paused') return <Hint>稍后再试</Hint>
  if (status === 'error') {
    // A missing sign-in cannot be cured by repeating the request, so the notice takes the place of
    // the retry button.
    if (isGateErrorCode(errorCode))
      return (
        <div className="grammar-hint">
          <AiSignInNotice />
        </div>
      )
    // An empty message also gets the fallback text, and errors that count as final offer no retry.
    return (
      <Hint>
        {props.error || '语法分析失败'}
        {!isFinalGrammarError(errorCode) && (
          <Button small onClick={() => onRetry?.()}>
            重试
          </Button>
        )}
      </Hint>
    )
  }
  // A missing result is treated like an empty one, so `result` is certain to exist below.
  if (status === 'empty' || !result) return <Hint>这句没识别出可对照的结构</Hint>
  // The key remounts the result when the sentence changes, which closes a block opened in the
  // previous one.
  return (
    <>
      {source}
      <GrammarResult key={sentence} result={result} labelsSummary={hideSourceSentence} />
    </>
  )
}

function Hint({ children }: { children: ReactNode }) {
  return (
    <p className="grammar-hint" role="status">
      {children}
    </p>
  )
}

/**
 * Disabling the buttons at both ends keeps `onSelect` between 0 and `count - 1`; with 3 sentences,
 * "next" is off at index 2.
 */
function SentenceSwitcher({ count, index, onSelect }: SentenceOptions) {
  return (
    <div className="grammar-switcher">
      <span className="num">
        多句选区 · 第 {index + 1}/{count} 句
      </span>
      <Button
        small
        variant="plain"
        aria-label="上一句"
        disabled={index <= 0}
        onClick={() => onSelect(index - 1)}
      >
        ‹ 上一句
      </Button>
      <Button
        small
        variant="plain"
        aria-label="下一句"
        disabled={index >= count - 1}
        onClick={() => onSelect(index + 1)}
      >
        下一句 ›
      </Button>
    </div>
  )
}

/**
 * The widths double as React keys, so each must differ from the others.
 */
function GrammarSkeleton() {
  return (
    <div className="grammar-skeleton" role="status" aria-label="语法分析中">
      {['18%', '96%', '72%', '22%', '92%', '64%', '30%'].map((width) => (
        <span key={width} className="lookup-shimmer" style={{ width }} />
      ))}
    </div>
  )
}
