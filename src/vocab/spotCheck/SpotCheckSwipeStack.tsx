/*
 * Stacks the word being asked with previews of the next ones and turns a swipe into an answer.
 * When the parent moves `current` on, the new lemma is a new key, so `AnimatePresence` keeps the
 * old card mounted just for its exit while the next one takes over. The cards and the verdict
 * labels share the motion value `pull`: the present card writes its drag offset there, and the
 * labels fade with it without a React render.
 */
import {
  AnimatePresence,
  MotionConfig,
  type MotionValue,
  motion,
  useIsPresent,
  useMotionValue,
  useMotionValueEvent,
  useTransform,
} from 'motion/react'
import { useEffect } from 'react'
import { type SwipeSide, useCardSwipe } from '../../ui/useCardSwipe'
import type { WordStatus } from '../known/wordStatus'
import { FitWordText } from './FitWordText'
import type { SpotCheckSample } from './spotCheckSampler'

interface SpotCheckSwipeStackProps {
  current?: SpotCheckSample
  /** The next word and the one after it. */
  upcoming: SpotCheckSample[]
  /** Where the card that was answered last flies to. */
  lastSide: SwipeSide
  onAnswer: (known: boolean) => void
}

const LABEL_RESET_MS = 500

const FREQUENCY_BAND_STYLES = { high: '高频', mid: '中频', low: '低频' }

/**
 * A status without an entry here gets no source badge.
 */
const STATUS_SOURCE_STYLES: Partial<Record<WordStatus, string>> = {
  default: '测试基线',
  readingConfirmed: '阅读确认',
  readingRecognized: '阅读确认',
  reMastered: '复习掌握',
  newMastered: '复习掌握',
  spotCheckConfirmed: '体检确认',
}

/**
 * `lastSide` goes through `AnimatePresence` as `custom`, because a card that has been removed no
 * longer receives new props. The previews are emitted farthest first, so that nearer words come
 * later in the document and the current card last.
 */
export function SpotCheckSwipeStack({
  current,
  upcoming,
  lastSide,
  onAnswer,
}: SpotCheckSwipeStackProps) {
  const pull = useMotionValue(0)
  // Half visible at -34 and fully at -60. Between -8 and 8 both labels stay hidden, so a slight
  // movement shows no verdict.
  const leftOpacity = useTransform(pull, [-60, -8], [1, 0])
  const rightOpacity = useTransform(pull, [8, 60], [0, 1])
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs after every answer
  useEffect(() => {
    // A card on its way out stops writing to `pull`, so the value would stay where the swipe ended
    // and keep its label lit. The comparison tells whether a new drag has moved it since.
    const last = pull.get()
    // Unless the next card is already being pulled.
    const timer = setTimeout(() => pull.get() === last && pull.set(0), LABEL_RESET_MS)
    // Another answer within the delay starts the wait afresh, and unmounting cancels it.
    return () => clearTimeout(timer)
  }, [current, pull])

  return (
    <div className="spot-stack">
      <p className="spot-verdicts t-lead" aria-hidden="true">
        <motion.span data-known="false" style={{ opacity: leftOpacity }}>
          不认识
        </motion.span>
        <motion.span data-known="true" style={{ opacity: rightOpacity }}>
          认识
        </motion.span>
      </p>
      {!current && (
        <p role="status" className="muted">
          正在结算…
        </p>
      )}
      {upcoming
        .map(({ lemma }, depth) => (
          <div key={lemma} className="spot-card" data-depth={depth + 1} aria-hidden="true">
            <FitWordText word={lemma} maxSize={30 - 2 * depth} minSize={18 - 2 * depth} />
          </div>
        ))
        .reverse()}
      <MotionConfig reducedMotion="user">
        <AnimatePresence custom={lastSide}>
          {current && (
            <SwipeCard key={current.lemma} sample={current} pull={pull} onAnswer={onAnswer} />
          )}
        </AnimatePresence>
      </MotionConfig>
    </div>
  )
}

interface SwipeCardProps {
  sample: SpotCheckSample
  /** Follows how far the card is dragged. */
  pull: MotionValue<number>
  onAnswer: (known: boolean) => void
}

function SwipeCard({ sample, pull, onAnswer }: SwipeCardProps) {
  // False once the card is kept only for its exit. From then on it must neither answer a second
  // time nor write to `pull`, which now belongs to the next card.
  const isPresent = useIsPresent()
  const { x, cardProps } = useCardSwipe((side) => isPresent && onAnswer(side === 'right'))
  useMotionValueEvent(x, 'change', (offset) => isPresent && pull.set(offset))
  const source = STATUS_SOURCE_STYLES[sample.prevStatus]
  return (
    <motion.div className="spot-card" data-depth={0} inert={!isPresent} {...cardProps}>
      <p className="spot-badges">
        <span className="badge">{FREQUENCY_BAND_STYLES[sample.freqTier]}</span>
        {source && <span className="badge badge-new">{source}</span>}
      </p>
      <FitWordText word={sample.lemma} maxSize={36} minSize={20} />
    </motion.div>
  )
}
