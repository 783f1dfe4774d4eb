import { useEffect, useEffectEvent, useId } from 'react'
import {
  playWordPronunciation,
  stopPronunciationFor,
  subscribePronunciationErrors,
} from '../../dictionary/pronunciationPlayer'
import type { ShowToast } from '../screen/readerToast'

const FAILURE_TOAST_MS = 2600

/** Speaks `word` once for each lookup, as soon as there is one, and stops when the lookup ends. */
export function useLookupSpeech(word: string | null, nonce: number, showToast: ShowToast): void {
  const owner = useId()
  const speak = useEffectEvent(() => {
    if (word) void playWordPronunciation(word.trim(), owner, { silent: true })
  })
  const hasWord = Boolean(word)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same word is spoken for each lookup
  useEffect(() => {
    if (!hasWord) return
    speak()
    return () => stopPronunciationFor(owner)
  }, [hasWord, nonce, owner])

  useEffect(
    () =>
      subscribePronunciationErrors(() =>
        showToast('发音获取失败，点击重试', null, FAILURE_TOAST_MS),
      ),
    [showToast],
  )
}
