/*
 * Builds one listen loop for each pair of commands and book, loads it after mounting, stops it
 * when it is replaced or unmounted, and turns its stores into React state.
 */
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { useStore } from '../../utils/useStore'
import { type ListenCommands, type ListenErrorHandler, ListenLoop } from './listenLoop'
import { CLOUD_TTS_VOICES } from './speech/cloudSpeech'

/** The listen loop of the open book and what it publishes. Leaving the book stops it. */
export function useReaderTts(
  commands: ListenCommands,
  bookId: number | null,
  onError: ListenErrorHandler,
) {
  // The loop outlives single renders, so it reports through this ref: a handler passed directly
  // would stay that of the render which built the loop.
  const errorHandler = useRef(onError)
  useEffect(() => {
    errorHandler.current = onError
  })
  const loop = useMemo(
    () => new ListenLoop(commands, bookId, (...report) => errorHandler.current(...report)),
    [commands, bookId],
  )
  useEffect(() => {
    loop.load()
    return loop.stop
  }, [loop])

  return {
    loop,
    snapshot: useSyncExternalStore(loop.playback.subscribe, loop.playback.getSnapshot),
    voices: CLOUD_TTS_VOICES,
    voiceIndex: useStore(loop.voiceIndex),
    engineState: useStore(loop.engineState),
    hasProgress: useStore(loop.hasProgress),
  }
}
