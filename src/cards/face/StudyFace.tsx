import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { type Card, cardWordOf } from '../../db/database'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import { scrollBehavior } from '../../utils/mediaPreferences'
import { CardRenderer } from './CardRenderer'
import { isPlainTap } from './facePage'
import { StudyHeadCard } from './StudyHeadCard'
import { shownSide } from './shownSide'
import { stripSummaryHeader } from './summaryMarkup'

interface StudyFaceProps {
  card: Card
  isFlipped: boolean
  onFlip: () => void
  /** Stands between the word and the card. */
  notice?: ReactNode
  /** Beside the word; read out with it when it has the id `STUDY_MARK_ID`. */
  mark?: ReactNode
  /** What the card's back tells in detail. */
  detail?: ReactNode
  replayAudioKey?: string
  /** The rating keys, out of reach until the card is turned over; one is marked `data-usual`. */
  tray: ReactNode
}

/** What Enter does: it turns the card over, then gives the usual answer. */
const NEXT_STEP = '[data-turn], [data-usual]'

export const STUDY_MARK_ID = 'study-mark'

const DOUBLE_TAP_MS = 300
const DOUBLE_TAP_PX = 40

const SCROLL_END_PX = 4
/** Of the visible height; the word and the tray cover the rest. */
const SCROLL_STEP = 0.6
const SCROLL_STEPS = new Map([
  ['ArrowUp', -0.1],
  ['ArrowDown', 0.1],
  ['PageUp', -SCROLL_STEP],
  ['PageDown', SCROLL_STEP],
])

/** Outlives the face, since a rating replaces it with the next card's. */
let lastTap = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0, isFlipped: false }
/** Whether the last step was a tap and not a key; unknown before the first one. */
let isTapping: boolean | undefined

/** A card as it is studied: first the word alone, after a tap its back and the rating keys. */
export function StudyFace({
  card,
  isFlipped,
  onFlip,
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
  const turnRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!isFlipped) faceRef.current?.scrollTo(0, 0)
    const turn = turnRef.current!
    const next = turn.querySelector<HTMLElement>(NEXT_STEP)
    // A screen reader reads out only what has the focus, so the word and its meaning go with it.
    const [id, text] = isFlipped ? ['study-answer', '.nuvik-def-list'] : ['study-word', 'h1']
    const shown = turn.querySelector(text) ?? turn.querySelector('.card-face')!
    shown.id = id
    next?.setAttribute('aria-describedby', `${STUDY_MARK_ID} ${id}`)
    const isBusyElsewhere = document.activeElement?.closest('[aria-modal], [role="menu"]')
    if (isBusyElsewhere) return
    // After a tap on text the browser would draw its ring, which is only for the keyboard.
    const hidesRing = isTapping ?? navigator.userActivation?.hasBeenActive === false
    next?.focus({ preventScroll: true, focusVisible: hidesRing ? false : undefined })
  }, [isFlipped])
  const flip = (event: MouseEvent) => {
    if (!isFlipped && isPlainTap(event.nativeEvent)) onFlip()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the prompt in it is the button for the keyboard
    <div
      ref={turnRef}
      className="study-turn"
      onKeyDown={(event) => handleTrayKey(event, faceRef.current)}
      onClickCapture={(event) => dropSecondTap(event, isFlipped)}
      onClick={flip}
    >
      <main ref={faceRef} className="study-face">
        <div className="study-top">
          {hasHead && (
            <div className="study-head">
              <StudyHeadCard word={word} phonetic={card.phonetic} soundFilename={soundFilename} />
              {mark}
            </div>
          )}
          {notice}
        </div>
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
          <button type="button" data-turn="" className={hasHead ? 'study-prompt' : 'study-hint'}>
            {hasHead && '这个词，你还记得吗'}
            <small>{hasHead ? '轻触屏幕查看释义' : '轻触屏幕查看答案'}</small>
          </button>
        )}
      </main>
      <footer className="study-tray" data-shown={isFlipped ? '' : undefined}>
        <div>{tray}</div>
      </footer>
    </div>
  )
}

/**
 * The tray has the focus, so keys would not scroll the answer above it by themselves. Space rates only
 * at the answer's end, and a key held down answers nothing unseen.
 */
function handleTrayKey(event: KeyboardEvent, face: HTMLElement | null): void {
  const isOnTray = (event.target as Element).closest('.study-tray') !== null
  if (!face || !isOnTray) return
  const step = scrollStepOf(event, face)
  if (step !== undefined) {
    event.preventDefault()
    face.scrollBy({ top: face.clientHeight * step, behavior: scrollBehavior() })
  } else if (event.repeat && (event.key === ' ' || event.key === 'Enter')) event.preventDefault()
}

function scrollStepOf({ key, shiftKey }: KeyboardEvent, face: HTMLElement): number | undefined {
  if (key !== ' ') return SCROLL_STEPS.get(key)
  if (shiftKey) return -SCROLL_STEP
  const hasMore = face.scrollHeight - face.clientHeight - face.scrollTop > SCROLL_END_PX
  return hasMore ? SCROLL_STEP : undefined
}

/** When the first tap of a double tap has taken a step, the second must not take the next unseen. */
function dropSecondTap(event: MouseEvent, isFlipped: boolean): void {
  isTapping = event.detail > 0
  if (!isTapping) return
  const { timeStamp: at, clientX: x, clientY: y } = event
  const isDouble =
    at - lastTap.at < DOUBLE_TAP_MS && Math.hypot(x - lastTap.x, y - lastTap.y) < DOUBLE_TAP_PX
  if (isDouble && isFlipped !== lastTap.isFlipped) event.stopPropagation()
  else lastTap = { at, x, y, isFlipped }
}

/** For what is opened from around the card: once it closes, Enter goes on with the card. */
export function focusStudiedCard(): void {
  document
    .querySelector<HTMLElement>(`.study-turn :is(${NEXT_STEP})`)
    ?.focus({ preventScroll: true })
}

/** Made by the app, with a back that its own screens take apart. */
export function isSummary({ back }: Pick<Card, 'back'>): boolean {
  return back.includes('nuvik-summary')
}
