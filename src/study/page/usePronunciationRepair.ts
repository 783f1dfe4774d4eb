import { useEffect, useRef } from 'react'
import { playCardAudio } from '../../cards/media/cardAudio'
import { amendCard, type Card, cardWordOf, db } from '../../db/database'
import { cleanPhonetic } from '../../dictionary/glossLines'
import { PRONUNCIATION_FAILURE_TEXT } from '../../dictionary/pronunciationPlayer'
import { soundNamesIn } from '../../utils/markup/mediaNames'
import {
  backfillCardPhonetic,
  lookupPhonetic,
  needsPhoneticBackfill,
  phoneticToBackfill,
  repairPronunciation,
  repairResultText,
  withRenamedSound,
} from '../pronunciationRepair'

interface RepairReport {
  tone: 'ok' | 'error'
  message: string
}

/** Cards of the app with a word and a sound can have their pronunciation fetched again. */
export function canRepairPronunciation(card: Card): boolean {
  return card.guid === undefined && !!cardWordOf(card).trim() && soundNamesIn(card.front).length > 0
}

/**
 * Fetches the pronunciation of the card on screen anew, and its phonetic when that is missing.
 * `onChanged` gets the card as it is stored afterwards. Only one repair runs at a time.
 */
export function usePronunciationRepair(
  shownCard: Card | null,
  onChanged: (card: Card) => void,
  onReport: (report: RepairReport) => void,
): () => Promise<void> {
  const running = useRef(false)
  const shownId = useRef<number>(undefined)
  useEffect(() => {
    shownId.current = shownCard?.id
    return () => {
      shownId.current = undefined
    }
  }, [shownCard?.id])

  async function repair(card: Card) {
    const word = cardWordOf(card).trim()
    const result = await repairPronunciation(word, soundNamesIn(card.front)[0])
    if (!result.ok) {
      const message = PRONUNCIATION_FAILURE_TEXT[result.failure ?? 'unknown']
      return onReport({ tone: 'error', message })
    }
    const { frontRewrite, url } = result
    // It may have been edited during the download.
    const stored = (await db.cards.get(card.id)) ?? card
    const { front, back } = withRenamedSound(stored, frontRewrite?.from, frontRewrite?.to)
    const isRenamed = front !== stored.front || back !== stored.back
    const renamed = isRenamed ? await write(stored, { front, back }, onChanged) : stored
    const isFilled = await fillPhonetic(renamed, word, onChanged).catch(() => false)
    onReport({ tone: 'ok', message: repairResultText(result, isFilled) })
    // The next card has a sound of its own.
    if (url && shownId.current === card.id) playCardAudio(url)
  }

  return async () => {
    if (!shownCard || running.current) return
    running.current = true
    try {
      await repair(shownCard)
    } catch (error) {
      console.error('发音修复失败', error)
      onReport({ tone: 'error', message: PRONUNCIATION_FAILURE_TEXT.unknown })
    } finally {
      running.current = false
    }
  }
}

/** Writes the phonetic into the card and the staged word behind it; true when the card got one. */
async function fillPhonetic(card: Card, word: string, onChanged: (card: Card) => void) {
  if (!needsPhoneticBackfill(card)) return false
  const phonetic = await lookupPhonetic(word)
  // It may have been edited meanwhile: loading the dictionary can take a while.
  const stored = await db.cards.get(card.id)
  const patch = stored && backfillCardPhonetic(stored, phonetic)
  if (!patch) return false
  const { backSkipped: _, ...changes } = patch
  await write(stored, changes, onChanged)
  const saved = await db.stagedWords.where('cardId').equals(card.id).first()
  const missing = phoneticToBackfill(saved?.phonetic, cleanPhonetic(phonetic))
  if (saved && missing) await db.stagedWords.update(saved.id, { phonetic: missing })
  return true
}

async function write(
  card: Card,
  changes: Partial<Card>,
  onChanged: (card: Card) => void,
): Promise<Card> {
  await amendCard(card.id, changes)
  const changed = { ...card, ...changes }
  onChanged(changed)
  return changed
}
