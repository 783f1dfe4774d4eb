/*
 * Animates the change from one word to the next. Frames are keyed by word id, so a new id mounts a
 * new frame while the old one stays until its exit ends; a render with the same id just updates
 * the content.
 */
import { AnimatePresence, MotionConfig, motion, useIsPresent } from 'motion/react'
import type { ReactNode } from 'react'

interface WordSlideProps {
  wordId: number
  direction: 1 | -1
  children: ReactNode
}

const SLIDE_PX = 56
const SLIDE_VARIANTS = {
  // With direction 1 the new word comes in from 56 px on the right and the old one leaves to the
  // left; -1 reverses both.
  entering: (direction: number) => ({ x: direction * SLIDE_PX, opacity: 0 }),
  resting: { x: 0, opacity: 1 },
  // A leaving frame gets no new props, so AnimatePresence passes it the current direction through
  // custom. Otherwise it would leave in the direction of the previous move.
  leaving: (direction: number) => ({ x: -direction * SLIDE_PX, opacity: 0 }),
}
const SLIDE_TRANSITION = {
  x: { type: 'spring', stiffness: 420, damping: 34 },
  opacity: { duration: 0.15 },
} as const

/** Slides one word's editor out while the next one's comes in. */
export function WordSlide({ wordId, direction, children }: WordSlideProps) {
  return (
    <main className="cardify-stage">
      <MotionConfig reducedMotion="user" transition={SLIDE_TRANSITION}>
        <AnimatePresence initial={false} custom={direction}>
          <Frame key={wordId} direction={direction}>
            {children}
          </Frame>
        </AnimatePresence>
      </MotionConfig>
    </main>
  )
}

function Frame({ direction, children }: Omit<WordSlideProps, 'wordId'>) {
  // The old editor stays mounted during its exit, and making it inert keeps clicks and focus away
  // from a word already left.
  const isLeaving = !useIsPresent()
  return (
    <motion.div
      inert={isLeaving}
      aria-hidden={isLeaving}
      custom={direction}
      variants={SLIDE_VARIANTS}
      initial="entering"
      animate="resting"
      exit="leaving"
    >
      {children}
    </motion.div>
  )
}
