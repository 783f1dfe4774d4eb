/*
 * Two views of one AI analysis, one for a word's sense or a phrase's translation and one for a
 * sentence's translation. Both take their text from `display`, where it may still be streaming,
 * and turn to the raw `ai` state for what to show when that text is empty. A failed request is
 * offered again through `ai.retry`, while a first request by hand goes through `ai.request`.
 */
import {
  AiPendingLine,
  AiSignInNotice,
  LookupInlineError,
  LookupSkeleton,
} from '../../../ai/lookupNotices'
import { translatedPart } from '../../../ai/parse/aiParseRequest'
import { pageTextOverride } from '../../../platform/pageTexts/pageText'
import { getPageTextConfig } from '../../../platform/pageTexts/pageTextStore'
import { Button } from '../../../ui/controls/Button'
import type { LookupAi, LookupWord } from '../lookupRecords'
import { AiStreamText } from './AiStreamText'
import type { AiDisplay } from './aiDisplay'
import './lookupAiSection.css'

interface AiViewProps {
  ai: LookupAi
  display: AiDisplay
}

/** The note on a word's sense, or a phrase's translation, with whatever stands in for it. */
export function LookupAiSection({ word, ai, display }: AiViewProps & { word: LookupWord }) {
  const { isPhrase } = word
  // Without the AI a phrase would leave nothing to show here, so it gets a hint to configure a
  // key; a word simply loses its note.
  if (!ai.shown) return isPhrase ? <p className="lookup-note">需配置 AI Key</p> : null

  const content = isPhrase ? display.translation : display.wordSense
  // The order decides which notice wins when several flags are set. A result without this text
  // matches none of the last three cases and goes on below, where the phrase's source and
  // `textError` can still appear.
  if (!content) {
    if (ai.signInRequired) return <AiSignInNotice />
    if (ai.loading) return <AiPendingLine />
    if (ai.error) return <LookupInlineError message={errorText(ai.error)} onAction={ai.retry} />
    if (!ai.result) return <NotYetAsked {...ai} />
  }
  return (
    <>
      {isPhrase && (
        <p className="lookup-source" lang="en">
          {withoutMiddle(translatedPart(word.word))}
        </p>
      )}
      {content && (
        <AiStreamText
          className={isPhrase ? 'lookup-translation' : 'lookup-note'}
          text={content}
          streaming={display.streaming}
        />
      )}
      {ai.signInRequired && <AiSignInNotice />}
      {ai.textError && <LookupInlineError message={ai.textError} onAction={ai.retry} />}
    </>
  )
}

/** Tells where a long passage begins and ends, in two or three lines; the page has the rest. */
function withoutMiddle(passage: string): string {
  // Cuts at whitespace, keeping up to 60 characters of the start and 35 of the end, so a shortened
  // passage has at most 60 + 3 + 35 = 98. The `s` flag lets the match run across line breaks. A
  // passage without whitespace in the needed places comes back whole.
  return passage.length > 100 ? passage.replace(/^(.{1,60})\s.*?\s(.{1,35})$/s, '$1 … $2') : passage
}

/** The content of the "翻译" chip. */
export function SentenceTranslation({ ai, display: { translation, streaming } }: AiViewProps) {
  if (translation) return <AiStreamText text={translation} streaming={streaming} />
  if (ai.signInRequired) return <AiSignInNotice />
  // `streaming` without a translation means that other parts of the answer came first, so the
  // placeholder stays.
  if (ai.loading || streaming) return <LookupSkeleton />
  const error = ai.error || ai.textError
  if (error) return <LookupInlineError message={error} onAction={ai.retry} />
  // Checked after the errors, so that a failure is not hidden behind a placeholder for a request
  // still expected.
  if (ai.autoPending && !ai.result) return <LookupSkeleton />
  return <p className="lookup-note">暂无译文</p>
}

function NotYetAsked({ autoPending, canRequest, request }: LookupAi) {
  // While an automatic request is expected, an empty box stands here instead of a button that
  // would ask a second time.
  if (autoPending) return <div className="lookup-reserved" />
  if (!canRequest) return null
  return (
    <Button small className="lookup-ask" onClick={request}>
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
