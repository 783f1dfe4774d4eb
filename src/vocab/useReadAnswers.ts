import { useLayoutEffect, useRef } from 'react'

/** Nobody reads a word sooner: such a tap is the second half of a double tap on the word before. */
const SHORTEST_READING_MS = 250

/** Drops the answers to a word that can't have been read yet. */
export function useReadAnswers<Answer>(
  word: string | undefined,
  onAnswer: (answer: Answer) => void,
): (answer: Answer) => void {
  const shownAt = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for every new word
  useLayoutEffect(() => {
    shownAt.current = performance.now()
  }, [word])
  return (answer) => {
    if (performance.now() - shownAt.current >= SHORTEST_READING_MS) onAnswer(answer)
  }
}
