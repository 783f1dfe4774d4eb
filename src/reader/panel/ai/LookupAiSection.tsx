import {
  AiPendingLine,
  AiSignInNotice,
  LookupInlineError,
  LookupSkeleton,
} from '../../../ai/lookupNotices'
import { pageTextOverride } from '../../../platform/pageTexts/pageText'
import { getPageTextConfig } from '../../../platform/pageTexts/pageTextStore'
import { Button } from '../../../ui/controls/Button'
import type { LookupContentProps } from '../lookupPanelProps'
import { AiStreamText } from './AiStreamText'
import type { AiDisplay } from './aiDisplay'
import './lookupAiSection.css'

interface AiViewProps {
  lookup: LookupContentProps
  ai: AiDisplay
}

/** The note on a word's sense, or in AI-only mode the translation, with whatever stands in for it. */
export function LookupAiSection({ lookup, ai }: AiViewProps) {
  const { aiOnly, aiError, aiTextError, onAiRetry } = lookup
  if (!ai.shown) return aiOnly ? <p className="lookup-note">需配置 AI Key</p> : null
  if (lookup.aiSignInRequired) return <AiSignInNotice />

  const content = aiOnly ? ai.translation : ai.wordSense
  if (!content) {
    if (lookup.aiLoading) return <AiPendingLine />
    if (aiError) return <LookupInlineError message={errorText(aiError)} onAction={onAiRetry} />
    if (!lookup.aiResult) return <NotYetAsked {...lookup} />
  }
  return (
    <>
      {aiOnly && (
        <p className="lookup-source" lang="en">
          {lookup.word?.trim()}
        </p>
      )}
      {content && (
        <AiStreamText
          className={aiOnly ? 'lookup-translation' : 'lookup-note'}
          text={content}
          streaming={ai.streaming}
        />
      )}
      {aiTextError && <LookupInlineError message={aiTextError} onAction={onAiRetry} />}
    </>
  )
}

/** The content of the "翻译" chip. */
export function SentenceTranslation({ lookup, ai }: AiViewProps) {
  if (ai.translation) return <AiStreamText text={ai.translation} streaming={ai.streaming} />
  if (lookup.aiSignInRequired) return <AiSignInNotice />
  if (lookup.aiLoading || ai.streaming) return <LookupSkeleton />
  const error = lookup.aiError || lookup.aiTextError
  if (error) return <LookupInlineError message={error} onAction={lookup.onAiRetry} />
  if (lookup.aiAutoPending && !lookup.aiResult) return <LookupSkeleton />
  return <p className="lookup-note">暂无译文</p>
}

function NotYetAsked({ aiAutoPending, aiCanRequest, onAiRequest }: LookupContentProps) {
  if (aiAutoPending) return <div className="lookup-reserved" />
  if (!aiCanRequest) return null
  return (
    <Button small className="lookup-ask" onClick={() => onAiRequest?.()}>
      生成 AI 解释
    </Button>
  )
}

function errorText(message: string): string {
  return pageTextOverride(
    getPageTextConfig(),
    'reader',
    'aiFailed',
    'AI 解析失败，请稍后重试',
    message,
  )
}
