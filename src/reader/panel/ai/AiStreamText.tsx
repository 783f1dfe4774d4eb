/*
 * Shows a text either at once or, while it streams and reduced motion isn't preferred, as if
 * typed. `PacedText` counts the revealed characters; an animation-frame loop hands the elapsed
 * time to `spend`, which raises the count as far as that time allows. When streaming ends, the
 * full text replaces it at once.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { prefersReducedMotion } from '../../../utils/mediaPreferences'

interface AiStreamTextProps {
  text: string
  streaming?: boolean
  className?: string
}

const FADED_CHARACTERS = 12
const SLOWEST_MS = 45
const FASTEST_MS = 16
/** With this many characters waiting, the reveal runs at its fastest. */
const FULL_BACKLOG = 50

/** A paragraph that is revealed character by character while it streams. */
export function AiStreamText({ text, streaming = false, className }: AiStreamTextProps) {
  return (
    <p className={className}>
      {streaming && !prefersReducedMotion() ? <PacedText text={text} /> : text}
    </p>
  )
}

function PacedText({ text }: { text: string }) {
  const characters = [...text]
  const [count, setCount] = useState(0)
  const [former, setFormer] = useState(text)
  if (text !== former) {
    setFormer(text)
    // Text that only grows or shrinks at its end keeps its progress; a different text starts again
    // from 0.
    if (!text.startsWith(former) && !former.startsWith(text)) setCount(0)
  }

  /** Reveals what the time pays for and returns the rest of it. */
  const spend = useEffectEvent((budgetMs: number) => {
    let revealed = count
    let rest = budgetMs
    while (revealed < characters.length && rest >= aiRevealPaceMs(characters.length - revealed)) {
      rest -= aiRevealPaceMs(characters.length - revealed)
      revealed += 1
    }
    setCount(revealed)
    // Idle time is not saved up, or the next chunk would appear in one burst.
    return revealed < characters.length ? rest : 0
  })
  useEffect(() => {
    let budgetMs = 0
    let lastTime = performance.now()
    let frame = requestAnimationFrame(function step(time) {
      budgetMs = spend(budgetMs + time - lastTime)
      lastTime = time
      frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [])

  // The newest 12 characters are spans of their own for the fade, and their index keys let React
  // keep them as the count grows.
  const settled = Math.max(0, count - FADED_CHARACTERS)
  return (
    <>
      {characters.slice(0, settled).join('')}
      {characters.slice(settled, count).map((character, i) => (
        <span key={settled + i} className="lookup-fade-in">
          {character}
        </span>
      ))}
    </>
  )
}

function aiRevealPaceMs(charactersLeft: number): number {
  // With 25 waiting the backlog is 0.5, and 45 - 29 * 0.5 = 30.5 rounds to 31 ms; from 50 on it is
  // 16 ms.
  const backlog = Math.min(charactersLeft / FULL_BACKLOG, 1)
  return Math.round(SLOWEST_MS - (SLOWEST_MS - FASTEST_MS) * backlog)
}
