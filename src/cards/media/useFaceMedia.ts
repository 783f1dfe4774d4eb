import { useEffect, useMemo, useReducer } from 'react'
import { imageNamesIn, soundNamesIn } from '../../utils/markup/mediaNames'
import { stopCardAudio } from './cardAudio'
import {
  cardAudioCache,
  loadFaceImages,
  loadFaceSounds,
  onCardAudioReady,
  preloadImageCache,
} from './cardMedia'
import { getMediaMap, type MediaMap, mediaFileName, subscribeMediaMap } from './mediaMap'

/** URLs by file name, as far as they are known. */
export interface FaceMedia {
  sounds: ReadonlyMap<string, string>
  images: ReadonlyMap<string, string>
  mediaMap: MediaMap
}

/**
 * Loads what one side of a card names. `media` is a new record after every arrival. Sounds stop when
 * the card leaves the screen.
 */
export function useFaceMedia(html: string, soundFilename?: string) {
  const [media, refresh] = useReducer(currentMedia, undefined, currentMedia)
  useEffect(() => {
    const stopSounds = onCardAudioReady(refresh)
    const stopMap = subscribeMediaMap(refresh)
    return () => {
      stopSounds()
      stopMap()
    }
  }, [])

  useEffect(() => stopCardAudio, [])

  const sounds = useMemo(() => {
    return [...new Set([...soundNamesIn(html), ...(soundFilename ? [soundFilename] : [])])]
  }, [html, soundFilename])
  // Taken while the face is drawn: what arrives before the effects run must still be shown.
  const { mediaMap } = media
  const missing = useMemo(() => {
    const images = imageNamesIn(html).map((name) => mediaFileName(name, mediaMap))
    return {
      sounds: sounds.filter((name) => !cardAudioCache.has(name)),
      images: images.filter((name) => !preloadImageCache.has(name)),
    }
  }, [html, sounds, mediaMap])
  useEffect(() => {
    const leaving = new AbortController()
    loadFaceSounds(missing.sounds, leaving.signal, refresh)
    loadFaceImages(missing.images, leaving.signal).then((found) => found && refresh())
    return () => leaving.abort()
  }, [missing])

  return { media, sounds }
}

function currentMedia(): FaceMedia {
  return { sounds: cardAudioCache, images: preloadImageCache, mediaMap: getMediaMap() }
}
