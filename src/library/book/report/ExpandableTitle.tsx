/*
 * Shows a title that can unfold from one line to its full height. The phase runs in a circle from
 * collapsed through expanding and expanded to collapsing; a tap starts each animation and its
 * completion ends it. The height measured while collapsed serves as the lower end of both
 * animations.
 */
import { animate } from 'motion'
import { useLayoutEffect, useRef, useState } from 'react'
import { watchTextSize } from '../../../ui/watchSize'
import { prefersReducedMotion } from '../../../utils/mediaPreferences'

type Phase = 'collapsed' | 'expanding' | 'expanded' | 'collapsing'

const RESIZE_SECONDS = 0.28

/** A title on one line; when it doesn't fit, a tap unfolds it and another folds it again. */
export function ExpandableTitle({ text }: { text: string }) {
  const boxRef = useRef<HTMLButtonElement>(null)
  const [phase, setPhase] = useState<Phase>('collapsed')
  const [line, setLine] = useState({ height: 0, overflows: false })

  useLayoutEffect(() => {
    const box = boxRef.current
    // Measured only while collapsed, so `overflows` stays true in the open state and the button
    // can still fold the title.
    if (!box || phase !== 'collapsed') return
    // Removes the height that the folding animation left behind, which would otherwise be measured
    // instead of the natural line.
    box.style.height = ''
    const measure = () =>
      setLine({ height: box.clientHeight, overflows: box.scrollWidth - box.clientWidth > 1 })
    return watchTextSize(measure, box)
  }, [phase])

  useLayoutEffect(() => {
    const box = boxRef.current
    if (!box || (phase !== 'expanding' && phase !== 'collapsing')) return
    const heights = [line.height, box.scrollHeight]
    const [from = 0, to = 0] = phase === 'expanding' ? heights : heights.reverse()
    box.style.height = `${from}px`
    const resizing = animate(from, to, {
      type: 'spring',
      bounce: 0,
      duration: prefersReducedMotion() ? 0 : RESIZE_SECONDS,
      onUpdate: (height) => box.style.setProperty('height', `${height}px`),
      onComplete() {
        // Without a fixed height the open title can grow when its text wraps anew.
        if (phase === 'expanding') box.style.height = ''
        setPhase(phase === 'expanding' ? 'expanded' : 'collapsed')
      },
    })
    return () => resizing.stop()
  }, [phase, line.height])

  function toggle() {
    // A tap during an animation matches neither phase and is ignored.
    if (phase === 'collapsed') setPhase('expanding')
    if (phase === 'expanded') setPhase('collapsing')
  }

  return (
    <h2 lang="en">
      <button
        ref={boxRef}
        type="button"
        className="book-head-title"
        disabled={!line.overflows}
        aria-expanded={phase !== 'collapsed'}
        onClick={toggle}
      >
        {text}
      </button>
    </h2>
  )
}
