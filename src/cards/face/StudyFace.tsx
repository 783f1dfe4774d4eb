import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { type Card, cardWordOf } from '../../db/database'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import { CardRenderer } from './CardRenderer'
import { isPlainTap } from './facePage'
import { StudyHeadCard } from './StudyHeadCard'
import { shownSide } from './shownSide'
import { stripSummaryHeader } from './summaryMarkup'

interface StudyFaceProps {
  card: Card
  isFlipped: boolean
  onFlip: () => void
  /** Focuses the card, for a user who rated the last one by keyboard. */
  takesFocus?: boolean
  /** Stands between the word and the card. */
  notice?: ReactNode
  /** Beside the word. */
  mark?: ReactNode
  /** What the card's back tells in detail. */
  detail?: ReactNode
  replayAudioKey?: string
  /** The rating keys, out of reach until the card is turned over. */
  tray: ReactNode
}

const DOUBLE_TAP_MS = 300
const DOUBLE_TAP_PX = 40

/** Outlives the face, since a rating replaces it with the next card's. */
let lastTap = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0, isFlipped: false }

/** A card as it is studied: first the word alone, after a tap its back and the rating keys. */
export function StudyFace({
  card,
  isFlipped,
  onFlip,
  takesFocus = false,
  notice,
  mark,
  detail,
  replayAudioKey,
  tray,
}: StudyFaceProps) {
  const word = cardWordOf(card)
  const front = shownSide(card, 'front')
  const [soundFilename] = soundNamesIn(front)
  const hasHead = [card.front, card.back].some((side) => stripSummaryHeader(side).stripped)
  const isSummaryCard = isSummary(card)
  const hidesFace = hasHead && !isFlipped
  const faceRef = useRef<HTMLElement>(null)
  const promptRef = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => {
    if (isFlipped) return
    faceRef.current?.scrollTo(0, 0)
    if (takesFocus) promptRef.current?.focus()
  }, [isFlipped, takesFocus])
  const flip = (event: MouseEvent) => {
    if (!isFlipped && isPlainTap(event.nativeEvent)) onFlip()
  }

  return (
    <>
      {hasHead && (
        <div className="study-head">
          <StudyHeadCard word={word} phonetic={card.phonetic} soundFilename={soundFilename} />
          {mark}
        </div>
      )}
      {notice}
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the prompt in it is the button for the keyboard */}
      <div
        className="study-turn"
        onClickCapture={(event) => dropSecondTap(event, isFlipped)}
        onClick={flip}
      >
        <main ref={faceRef} className="study-face">
          {!hasHead && mark}
          {/* While hidden, the front still plays its sound. */}
          <div hidden={hidesFace}>
            <CardRenderer
              html={isFlipped ? shownSide(card, 'back') : front}
              className={isSummaryCard ? 'nuvik-fill' : undefined}
              css={card.templateCss}
              autoPlay
              word={word}
              phonetic={card.phonetic}
              isNuvik={card.guid === undefined}
              soundFilename={soundFilename}
              isSummaryCard={isSummaryCard}
              layout="study"
              replayAudioKey={replayAudioKey}
              detailContent={isFlipped ? detail : undefined}
            />
          </div>
          {!isFlipped && (
            <button
              ref={promptRef}
              type="button"
              className={hasHead ? 'study-prompt' : 'study-hint'}
            >
              {hasHead && '这个词，你还记得吗'}
              <small>{hasHead ? '轻触屏幕查看释义' : '轻触屏幕查看答案'}</small>
            </button>
          )}
        </main>
        <footer className="study-tray" data-shown={isFlipped ? '' : undefined}>
          <div>{tray}</div>
        </footer>
      </div>
    </>
  )
}

/** When the first tap of a double tap has taken a step, the second must not take the next unseen. */
function dropSecondTap(event: MouseEvent, isFlipped: boolean): void {
  const isKey = event.detail === 0
  if (isKey) return
  const { timeStamp: at, clientX: x, clientY: y } = event
  const isDouble =
    at - lastTap.at < DOUBLE_TAP_MS && Math.hypot(x - lastTap.x, y - lastTap.y) < DOUBLE_TAP_PX
  if (isDouble && isFlipped !== lastTap.isFlipped) event.stopPropagation()
  else lastTap = { at, x, y, isFlipped }
}

/** Made by the app, with a back that its own screens take apart. */
export function isSummary({ back }: Pick<Card, 'back'>): boolean {
  return back.includes('nuvik-summary')
}
