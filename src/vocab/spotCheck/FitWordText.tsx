import { useLayoutEffect, useRef } from 'react'
import { watchTextSize } from '../../ui/watchSize'

interface FitWordTextProps {
  word: string
  /** Font sizes in pixels. */
  maxSize: number
  minSize: number
}

/** Text widths don't quite scale with the font size, so one step may not be enough. */
const FITTING_STEPS = 4

/** A word on one line, as large as its box allows. */
export function FitWordText({ word, maxSize, minSize }: FitWordTextProps) {
  const textRef = useRef<HTMLSpanElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another word has another width
  useLayoutEffect(() => {
    const text = textRef.current!
    const box = text.parentElement!
    const fitToBox = () => {
      let size = maxSize
      text.style.fontSize = `${size}px`
      for (let step = 0; step < FITTING_STEPS && text.offsetWidth > box.clientWidth; step++) {
        size = Math.max(minSize, Math.floor((size * box.clientWidth) / text.offsetWidth) - 1)
        text.style.fontSize = `${size}px`
      }
    }
    return watchTextSize(fitToBox, box)
  }, [word, maxSize, minSize])
  return (
    <p className="spot-word" lang="en">
      <span ref={textRef}>{word}</span>
    </p>
  )
}
