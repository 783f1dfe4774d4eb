/*
 * Shows the studied word as a heading, with a play button when a sound filename is given and the
 * phonetic text between slashes. A hook asks the media store for that sound and hands a found URL
 * to the shared audio cache. If the store has none, the button is marked until the cache announces
 * the file as ready.
 */
import { useEffect, useState } from 'react'
import { getMediaUrl } from '../../db/database'
import { classNames } from '../../utils/classNames'
import { playSoundFile } from '../media/cardAudio'
import { cardAudioCache, onCardAudioReady, setCardAudioUrl } from '../media/cardMedia'
import './studyHeadCard.css'

interface StudyHeadCardProps {
  word: string
  phonetic?: string
  soundFilename?: string
  /** One small line, for the headers of other screens. */
  compact?: boolean
  /** Marks the play button while its sound is not stored. */
  showMissingState?: boolean
}

/** The word being studied with its pronunciation. */
export function StudyHeadCard({
  word,
  phonetic,
  soundFilename,
  compact = false,
  showMissingState = true,
}: StudyHeadCardProps) {
  // Called before the early return, since React needs the same hooks on every render.
  const isMissing = useSoundMissing(soundFilename)
  if (!word) return null
  return (
    <section className={classNames('head-card', compact && 'head-card-compact')}>
      <h1 className="t-word" lang="en">
        {word}
      </h1>
      {(phonetic || soundFilename) && (
        <p>
          {soundFilename && (
            <button
              type="button"
              className={classNames(
                'vesk-play-btn',
                showMissingState && isMissing && 'vesk-play-btn--missing',
              )}
              data-sound={soundFilename}
              aria-label="播放发音"
              onClick={(event) => {
                event.stopPropagation()
                playSoundFile(soundFilename).catch(() => {})
              }}
            />
          )}
          {phonetic && <span className="phonetic">/{phonetic}/</span>}
        </p>
      )}
    </section>
  )
}

/** True once the store has answered that it does not have the file, until somebody fetches it. */
function useSoundMissing(filename: string | undefined): boolean {
  const [missing, setMissing] = useState<string>()
  useEffect(() => {
    if (!filename || cardAudioCache.has(filename)) return
    let isCurrent = true
    // Subscribed before the lookup starts, so a sound that becomes ready meanwhile is not missed.
    const stopListening = onCardAudioReady((ready) => {
      if (ready === filename) setMissing(undefined)
    })
    getMediaUrl(filename)
      .catch(() => null)
      .then((url) => {
        // The answer may come after the filename has changed or the component has gone; it is
        // dropped then.
        if (!isCurrent) return
        if (url) setCardAudioUrl(filename, url)
        else if (!cardAudioCache.has(filename)) setMissing(filename)
      })
    return () => {
      isCurrent = false
      stopListening()
    }
  }, [filename])
  // Comparing names makes an old mark harmless: with `a.mp3` missing, a switch to `b.mp3` gives
  // false at once.
  return filename !== undefined && missing === filename
}
