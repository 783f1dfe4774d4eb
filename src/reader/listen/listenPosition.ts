import type { TtsSentence } from '../../../engine/src/protocol'
import { db } from '../../db/database'
import { parseJsonRecord } from '../../utils/json'
import { isValidTtsPosition, type SentencePosition } from './playbackStore'

/** Where listening stopped. The anchor decides, since the page may number sentences differently next time. */
export interface TtsPosition extends SentencePosition {
  /** The sentence's first words; empty in the older stored form. */
  anchor: string
}

const ANCHOR_LENGTH = 30

export async function loadTtsPosition(bookId: number): Promise<TtsPosition | null> {
  const place = await db.epubProgress.get(bookId).catch(logFailure)
  if (place?.ttsPosition !== undefined) return parseTtsPosition(place.ttsPosition)
  const book = await db.books.get(bookId).catch(logFailure)
  return parseTtsPosition(book?.ttsPosition)
}

/** False when it was not stored: a book whose first page was never left has no record to hold it. */
export async function saveTtsPosition(bookId: number, position: TtsPosition): Promise<boolean> {
  return isValidTtsPosition(position) && storeTtsPosition(bookId, serializeTtsPosition(position))
}

export async function clearTtsPosition(bookId: number): Promise<void> {
  await storeTtsPosition(bookId, '')
}

/** Stored with the place in the book: a change of the book's own record would store its whole file anew. */
async function storeTtsPosition(bookId: number, ttsPosition: string): Promise<boolean> {
  return Boolean(await db.epubProgress.update(bookId, { ttsPosition }).catch(logFailure))
}

export function ttsAnchorOf(text: string): string {
  const plain = text.replace(/\s+/g, ' ').trim()
  if (plain.length <= ANCHOR_LENGTH) return plain
  const head = plain.slice(0, ANCHOR_LENGTH)
  const lastSpace = head.lastIndexOf(' ')
  return lastSpace > 0 ? head.slice(0, lastSpace) : head
}

/** Reads the JSON form and the older "section:sentence". */
export function parseTtsPosition(stored: string | undefined): TtsPosition | null {
  const text = stored?.trim()
  if (!text) return null
  const [first, second] = text.split(':')
  const { s, n, a } = text.startsWith('{')
    ? (parseJsonRecord(text) ?? {})
    : { s: first, n: second, a: '' }
  const anchor = typeof a === 'string' ? a : ''
  const position = { sectionIndex: Number(s), sentenceIndex: Number(n), anchor }
  return isValidTtsPosition(position) ? position : null
}

/** The sentence of the saved section to go on with. */
export function resolveSavedSentence(
  position: TtsPosition,
  sentences: readonly TtsSentence[],
): { text: string; cfi: string; sentenceIndex: number } | null {
  const matched = matchSavedSentence(position, sentences)
  const sentenceIndex = matched < 0 ? position.sentenceIndex : matched
  const sentence = sentences[sentenceIndex]
  return sentence?.cfi ? { text: sentence.text, cfi: sentence.cfi, sentenceIndex } : null
}

/** The fitting sentence nearest to the saved number, since many begin alike ("I asked."); else −1. */
function matchSavedSentence(
  { anchor, sentenceIndex }: TtsPosition,
  sentences: readonly TtsSentence[],
): number {
  const saved = ttsAnchorOf(anchor)
  if (!saved) return -1
  const fits = (index: number) => {
    const found = ttsAnchorOf(sentences[index]?.text ?? '')
    return found !== '' && (found.startsWith(saved) || saved.startsWith(found))
  }
  const start = Math.min(sentenceIndex, sentences.length)
  for (let distance = 0; distance <= sentences.length; distance++) {
    const nearest = [start - distance, start + distance].find(fits)
    if (nearest !== undefined) return nearest
  }
  return -1
}

function serializeTtsPosition({ sectionIndex, sentenceIndex, anchor }: TtsPosition): string {
  return JSON.stringify({ s: sectionIndex, n: sentenceIndex, a: anchor })
}

function logFailure(error: unknown): undefined {
  console.warn('[TTS] listen position:', error)
}
