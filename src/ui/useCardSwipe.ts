import { type HTMLMotionProps, type MotionValue, useMotionValue, useTransform } from 'motion/react'

export type SwipeSide = 'left' | 'right'

/** Pixels, and pixels per second. */
const SWIPE_DISTANCE_THRESHOLD = 96
const SWIPE_VELOCITY_THRESHOLD = 600
const SWIPE_EXIT_DISTANCE = 560

const VARIANTS = {
  entering: { opacity: 0, scale: 0.95 },
  resting: { opacity: 1, scale: 1, transition: { duration: 0.2 } },
  leaving: (side: SwipeSide) => ({
    x: side === 'right' ? SWIPE_EXIT_DISTANCE : -SWIPE_EXIT_DISTANCE,
    opacity: 0,
    scale: 0.92,
    transition: { duration: 0.28 },
  }),
}

/**
 * Makes a `motion.div` a card that is decided by a long or fast swipe and else springs back.
 * It flies off when an `AnimatePresence` removes it whose `custom` is the side.
 */
export function useCardSwipe(onSwipe: (side: SwipeSide) => void): {
  x: MotionValue<number>
  cardProps: HTMLMotionProps<'div'>
} {
  const x = useMotionValue(0)
  const rotate = useTransform(x, [-320, 320], [-12, 12])
  return {
    x,
    cardProps: {
      style: { x, rotate },
      variants: VARIANTS,
      initial: 'entering',
      animate: 'resting',
      exit: 'leaving',
      drag: 'x',
      dragConstraints: { left: 0, right: 0 },
      dragElastic: 1,
      onDragEnd(event, { offset, velocity }) {
        const isFar = Math.abs(offset.x) > SWIPE_DISTANCE_THRESHOLD
        const isFast = Math.abs(velocity.x) > SWIPE_VELOCITY_THRESHOLD
        if (event.type !== 'pointercancel' && (isFar || isFast)) {
          onSwipe(offset.x > 0 ? 'right' : 'left')
        }
      },
    },
  }
}
