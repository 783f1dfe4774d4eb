/*
 * Builds the working objects for one open book on the first render, and gives the screen their
 * current values with the callbacks for the page's reports. A reported location goes to the
 * exposure and position trackers, then may move the machine to "ready", which in turn starts the
 * reading time. The machine holds the current state at once, while `status` is its copy for
 * rendering, so a transition shows on screen only after a matching `setStatus`.
 */
import { useEffect, useState } from 'react'
import type { TocEntry } from '../../../engine/src/protocol'
import { useStore } from '../../utils/useStore'
import { createExposureTracker } from '../tracking/exposureTracker'
import type { ReaderProgress } from '../tracking/progressSaving'
import { createProgressTracker } from '../tracking/progressTracker'
import { createReadingTimeTracker } from '../tracking/readingTimeTracker'
import { ReaderBridge } from './bridge'
import type { OpenBook } from './openBook'
import type { ReaderBridgeCallbacks } from './pageEvents'
import { type ReaderState, ReaderStateMachine } from './stateMachine'

export interface Reader {
  state: ReaderState
  /** The page's message, in the state "error". */
  error?: string
  progress: ReaderProgress
  toc: TocEntry[]
  bridge: ReaderBridge
  bridgeCallbacks: ReaderBridgeCallbacks
}

/**
 * The core of a reading screen: follows the page's reports and tracks place, exposure and time.
 * It serves one book for its whole life. With `savesProgress` false the reading place stays untouched.
 */
export function useReader(book: OpenBook, savesProgress: boolean): Reader {
  // The lazy initializer runs on the first render only, so a later change of `book` or
  // `savesProgress` has no effect on these objects.
  const [{ bridge, machine, position, exposure, time }] = useState(() => ({
    bridge: new ReaderBridge(),
    machine: new ReaderStateMachine(),
    position: createProgressTracker(
      book.meta.id,
      savesProgress ? book.savedProgress : null,
      savesProgress,
    ),
    exposure: createExposureTracker(book.meta.id),
    time: createReadingTimeTracker(book.meta.id),
  }))
  const [status, setStatus] = useState<Pick<Reader, 'state' | 'error'>>({ state: machine.state })
  const [toc, setToc] = useState<TocEntry[]>([])
  useEffect(position.start, [])
  useEffect(exposure.start, [])
  // A book that fails to open has not been read.
  const isShown = status.state === 'ready'
  // What `time.start()` returns becomes the effect's cleanup, which React runs on unmount or once
  // the state is no longer "ready".
  useEffect(() => (isShown ? time.start() : undefined), [isShown, time.start])

  function notePositioned(): void {
    // Every later move of the page also ends up here. Without this return each one would log an
    // invalid transition, as POSITIONED is not allowed from "ready".
    if (machine.state === 'ready' || machine.state === 'error') return
    machine.transition('POSITIONED')
    setStatus({ state: machine.state })
  }

  const bridgeCallbacks: ReaderBridgeCallbacks = {
    onRelocated(location, origin) {
      exposure.handleRelocated(location, origin)
      position.handleRelocated(location, origin)
      if (origin === 'user' && !document.hidden) time.noteActivity()
      notePositioned()
    },
    onCurrentLocation(location) {
      position.handleCurrentLocation(location)
      notePositioned()
    },
    onError(message) {
      // ERROR is allowed only before "ready". A later error is therefore logged, and the opened
      // book stays on screen.
      if (machine.transition('ERROR')) setStatus({ state: machine.state, error: message })
      else
        console.warn('[useReader] Non-fatal error ignored (state=%s): %s', machine.state, message)
    },
    onTocReady: setToc,
    onSectionText: exposure.handleSectionText,
    onVisibleText: exposure.handleVisibleText,
    onClick: time.noteActivity,
    onSelectionEnd: time.noteActivity,
    onAnnotationClick: time.noteActivity,
  }

  return { ...status, progress: useStore(position.progress), toc, bridge, bridgeCallbacks }
}
