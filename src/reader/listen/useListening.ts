import { useEffect, useEffectEvent, useState } from 'react'
import { addStagedWord } from '../../db/database'
import { useAuth } from '../../platform/account/AuthProvider'
import { rememberPendingAction, takePendingAction } from '../../platform/account/pendingAction'
import { getSession } from '../../platform/account/session'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useToast } from '../../ui/overlays/useToast'
import { collapseSpaces } from '../../utils/text/collapseSpaces'
import { useStore } from '../../utils/useStore'
import type { ListenCommands } from './listenLoop'
import { localTtsMode } from './onDevice/localTtsSettings'
import type { TtsSentence } from './playbackStore'
import { useReaderTts } from './useReaderTts'

interface ListeningOptions {
  bookId: number | null
  /** Undefined while the book loads. */
  bookTitle: string | undefined
  commands: ListenCommands
  /** The page shows its text. */
  ready: boolean
  /** A word is being looked up, for which listening pauses. */
  lookupOpen: boolean
}

export type Listening = ReturnType<typeof useListening>

const FAILURE_TOAST_MS = 2600
const LONGEST_KEY = 24

/**
 * Listening as the reading screen offers it: the loop, the sign-in it may need, and its overlays.
 * The screen hands the page's three read-aloud events to `loop` and draws `ListenControls`.
 */
export function useListening({ bookId, bookTitle, commands, ready, lookupOpen }: ListeningOptions) {
  const toast = useToast()
  const [overlay, setOverlay] = useState<'signIn' | 'voices' | null>(null)
  const tts = useReaderTts(commands, bookId, (message, code) => {
    if (code === 'AUTH') setOverlay('signIn')
    else toast.show(message, { durationMs: FAILURE_TOAST_MS })
  })
  const { loop, snapshot } = tts

  const accountKnown = useAuth().status !== 'loading'
  const speaksOnDevice = useStore(localTtsMode) !== 'off'
  const loginRequired = accountKnown && !getSession() && !speaksOnDevice

  useEffect(() => {
    if (lookupOpen) loop.pauseForLookup()
    else loop.resumeAfterLookup()
  }, [lookupOpen, loop])

  // Taken only when it can be carried out: the user may come back without having signed in.
  const canStart = ready && accountKnown && !loginRequired
  const startIfPending = useEffectEvent(() => {
    if (bookId !== null && takePendingAction('tts', bookId)) loop.startHere()
  })
  useEffect(() => {
    if (canStart) startIfPending()
  }, [canStart])

  const startSignedIn = (start: () => unknown) => {
    if (loginRequired) setOverlay('signIn')
    else start()
  }

  return {
    ...tts,
    state: snapshot.state,
    loginRequired,
    overlay,
    setOverlay,
    /** Play, pause or resume, whichever is due. */
    press(): void {
      if (snapshot.state === 'playing') loop.pause()
      else if (snapshot.state !== 'idle') loop.resume()
      else startSignedIn(loop.startHere)
    },
    resumeFromProgress: (): void => startSignedIn(loop.restoreFromProgress),
    closeOverlay: (): void => setOverlay(null),
    goToSignIn(): void {
      if (bookId === null) return
      rememberPendingAction('tts', bookId)
      setOverlay(null)
      navigateTo(ROUTES.signIn('register'), { state: { from: ROUTES.epubReader(bookId) } })
    },
    saveSentence(): void {
      if (!snapshot.sentence || bookId === null || bookTitle === undefined) return
      stageSentence(snapshot.sentence, bookId, bookTitle).then(
        () => toast.show('已加入我的摘录'),
        () => toast.show('保存失败'),
      )
    },
  }
}

/** Saves a sentence by itself: under its first word, which it neither explains nor marks. */
function stageSentence({ text, cfi }: TtsSentence, bookId: number, bookTitle: string) {
  const sentence = collapseSpaces(text)
  const firstWord = sentence.split(/\s+/)[0]!.replace(/[^A-Za-z'’-]/g, '')
  return addStagedWord({
    word: (firstWord || sentence.slice(0, LONGEST_KEY)).toLowerCase(),
    meaning: '',
    bookId,
    bookTitle,
    cfi: cfi ?? '',
    pos: '',
    definition: '',
    exampleSentence: sentence,
    phonetic: '',
    highlightInReader: false,
  })
}
