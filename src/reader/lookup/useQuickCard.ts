import { useEffect, useEffectEvent, useRef, useState } from 'react'
import {
  correctQuickCard,
  getCardifiedSentences,
  normalizeSentence,
  type QuickCard,
  type QuickCardPayload,
  quickCardFromLookup,
  undoQuickCard,
} from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { sleep } from '../../utils/async'
import type { QuickCardControl } from '../panel/lookupRecords'
import type { ShowToast } from '../screen/readerToast'

interface QuickCardOptions {
  /** Null while no card can be made. */
  payload: QuickCardPayload | null
  /** A change ends the undo window and keeps the card. */
  resetKey: string
  notify: ShowToast
}

/** A card that can still be taken back, though it may not be written yet. */
interface UndoWindow {
  card: Promise<QuickCard | null>
  deadline: number
  resetKey: string
}

const QUICK_CARD_UNDO_MS = 4000
/** A second tap within this time belongs to the first and takes nothing back. */
const DOUBLE_TAP_MS = 400
/** A write is quick; its pending state shows long enough to be seen. */
const QUICK_CARD_MIN_PENDING_MS = 320

/** The lookup panel's star: makes a card with one tap, and takes it back with a second. */
export function useQuickCard({ payload, resetKey, notify }: QuickCardOptions) {
  const cardified = useCardified(payload)
  const [pending, setPending] = useState(false)
  const isWriting = useRef(false)
  const lastMade = useRef<{ card: Promise<QuickCard | null>; resetKey: string }>(null)
  const [confirmingKey, setConfirmingKey] = useState<string | null>(null)
  const [lastWindow, setWindow] = useState<UndoWindow | null>(null)
  const undoWindow = lastWindow?.resetKey === resetKey ? lastWindow : null
  const remainingMs = useCountdown(undoWindow?.deadline)

  async function write(opensWindowEarly: boolean): Promise<void> {
    if (!payload || isWriting.current) return
    isWriting.current = true
    setPending(true)
    const shownLongEnough = sleep(QUICK_CARD_MIN_PENDING_MS)
    const card = quickCardFromLookup(payload)
    lastMade.current = { card, resetKey }
    const openWindow = () =>
      setWindow({ card, resetKey, deadline: Date.now() + QUICK_CARD_UNDO_MS })
    if (opensWindowEarly) openWindow()
    if (!(await card)) {
      setWindow(null)
      notify('制卡失败，请重试')
    } else if (!opensWindowEarly) {
      openWindow()
    }
    await shownLongEnough
    isWriting.current = false
    setPending(false)
  }

  // Until the panel closes, the card goes with the meaning there: the AI often answers after the tap.
  const followPanel = useEffectEvent(async () => {
    if (!payload || lastMade.current?.resetKey !== resetKey) return
    const card = await lastMade.current.card
    if (card) await correctQuickCard(card, payload)
  })
  const shownSense = JSON.stringify(payload?.selection)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another sense has taken the former one's place
  useEffect(() => {
    followPanel().catch((error) => console.error('[QuickCard] correction failed:', error))
  }, [shownSense])

  async function undoLast(): Promise<void> {
    if (remainingMs > QUICK_CARD_UNDO_MS - DOUBLE_TAP_MS) return
    setWindow(null)
    const card = await undoWindow?.card
    if (card)
      await undoQuickCard(card).catch((error) => console.error('[QuickCard] undo failed:', error))
  }

  const card: QuickCardControl | null = payload && {
    pending,
    cardified,
    onTrigger: () => (cardified ? setConfirmingKey(resetKey) : void write(true)),
    undo: remainingMs > 0 ? { remainingMs, totalMs: QUICK_CARD_UNDO_MS, onUndo: undoLast } : null,
  }
  return {
    card,
    /** The word has a card from this sentence already, and the user is asked about a second one. */
    confirming: confirmingKey === resetKey,
    cancel: () => setConfirmingKey(null),
    confirm(): void {
      setConfirmingKey(null)
      void write(false)
    },
  }
}

function useCardified(payload: QuickCardPayload | null): boolean {
  const { bookTitle, word, inflection, exampleSentence } = payload ?? {}
  const key = `${bookTitle}\0${word}\0${exampleSentence}`
  // A live query returns its former result until the new one is there, so each result names its
  // key.
  const cardifiedKey = useLiveStoreQuery(
    async () => {
      if (!bookTitle || !word || !exampleSentence) return null
      // Earlier versions made the card of "called" under that form.
      for (const front of new Set([word, inflection ?? word])) {
        const sentences = await getCardifiedSentences(bookTitle, front)
        if (sentences.has(normalizeSentence(exampleSentence))) return key
      }
      return null
    },
    [key],
    null,
  )
  return cardifiedKey === key
}

/** Milliseconds until the deadline, new in every frame; 0 without one. */
function useCountdown(deadline = 0): number {
  const [, setNow] = useState(0)
  useEffect(() => {
    if (!deadline) return
    let frame = requestAnimationFrame(function tick() {
      setNow(Date.now())
      if (Date.now() < deadline) frame = requestAnimationFrame(tick)
    })
    return () => cancelAnimationFrame(frame)
  }, [deadline])
  return Math.max(0, deadline - Date.now())
}
