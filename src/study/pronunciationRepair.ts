import { parseCardDefinitions } from '../cards/back/cardBackData'
import { stopCardAudio } from '../cards/media/cardAudio'
import { setCardAudioUrl } from '../cards/media/cardMedia'
import {
  type AudioSource,
  buildSummaryHtml,
  type Card,
  cardWordOf,
  db,
  downloadPronunciation,
  getMediaRecord,
  getMediaUrl,
  invalidateMediaUrl,
  type PronunciationFailure,
  parseCardBack,
  pronunciationFileName,
  storeMedia,
  ttsFailureKind,
} from '../db/database'
import { holdsBytes } from '../db/storedBytes'
import { ensureDictReady, isDictReady, lookupWord } from '../dictionary/dictionaryClient'
import { cleanPhonetic } from '../dictionary/glossLines'
import { phoneticOf } from '../dictionary/phoneticOf'
import { stopPronunciation } from '../dictionary/pronunciationPlayer'
import { escapeHtml } from '../utils/markup/escapeHtml'
import { soundNamesIn } from '../utils/markup/mediaNames'

/** What came of fetching a card's pronunciation again. */
export interface PronunciationRepair {
  ok: boolean
  filename: string
  /** The new audio differs from the stored one. */
  changed: boolean
  failure?: PronunciationFailure
  source?: AudioSource
  url?: string
  /** Present when the sound file got a new name, which the card's front must follow. */
  frontRewrite?: { from: string; to: string }
}

/** Downloads a word's pronunciation again and puts it in the place of the stored one. */
export async function repairPronunciation(
  word: string,
  currentSound?: string,
): Promise<PronunciationRepair> {
  if (!word.trim()) {
    return { ok: false, filename: currentSound ?? '', changed: false, failure: 'not-found' }
  }
  const filename = pronunciationFileName(word.trim())
  try {
    const { blob, source } = await downloadPronunciation(word)
    const stored = await getMediaRecord(filename)
    const bytes = new Uint8Array(await blob.arrayBuffer())
    const changed = !stored || !(await holdsBytes(stored.data, bytes))
    stopPronunciation()
    stopCardAudio()
    await storeMedia(filename, blob, 'audio/mpeg', undefined, source)
    const isRenamed = !!currentSound && currentSound !== filename
    // The new sound is in place, so an old one left over does no harm.
    if (isRenamed) await forgetSound(currentSound).catch(() => {})
    const url = (await getMediaUrl(filename)) ?? undefined
    if (url) setCardAudioUrl(filename, url)
    return {
      ok: true,
      filename,
      changed,
      source,
      url,
      ...(isRenamed && { frontRewrite: { from: currentSound, to: filename } }),
    }
  } catch (error) {
    return { ok: false, filename, changed: false, failure: ttsFailureKind(error) }
  }
}

export function repairResultText(repair: PronunciationRepair, phoneticFilled = false): string {
  if (!repair.ok) return '修复失败，请稍后重试'
  if (repair.source === 'upstream-synth') return '合成服务暂不可用，仍是机器音，稍后再试'
  if (repair.changed) return phoneticFilled ? '发音已更新，并补上音标' : '发音已更新'
  if (phoneticFilled) return '已补上音标'
  return repair.source === 'dict' ? '当前已是真人录音' : '发音已是最新'
}

/** Points every sound tag of one file to another. */
export function rewriteSoundTag(html: string, oldName?: string, newName?: string): string {
  if (!oldName || !newName) return html
  // Older cards hold the name as it is, newer ones escaped; the new name takes the same form.
  const [oldTag, newTag] = [`[sound:${oldName}]`, `[sound:${newName}]`]
  if (html.includes(oldTag)) return html.replaceAll(oldTag, () => newTag)
  return html.replaceAll(escapeHtml(oldTag), () => escapeHtml(newTag))
}

/** A card whose sound file got a new name; the summary on its back has a button for the same file. */
export function withRenamedSound(card: Card, oldName?: string, newName?: string): Card {
  if (!oldName || !newName) return card
  const nameIn = (filename: string) => `data-sound="${escapeHtml(filename)}"`
  const back = card.back.replaceAll(nameIn(oldName), () => nameIn(newName))
  return {
    ...card,
    front: rewriteSoundTag(card.front, oldName, newName),
    back: rewriteSoundTag(back, oldName, newName),
  }
}

/** Cards from a pack keep what their maker wrote. */
export function needsPhoneticBackfill(
  card: Pick<Card, 'guid' | 'phonetic'> | null | undefined,
): boolean {
  return !!card && card.guid === undefined && !cleanPhonetic(card.phonetic)
}

/** The phonetic that the built-in dictionary gives, empty when it has none or cannot be used. */
export async function lookupPhonetic(word: string): Promise<string> {
  const headword = word.trim().toLowerCase()
  if (!headword) return ''
  try {
    if (!isDictReady()) await ensureDictReady()
    if (!isDictReady()) return ''
    return phoneticOf(headword, await lookupWord(headword))
  } catch {
    return ''
  }
}

/** What to write into a staged word; empty when it has a phonetic already. */
export function phoneticToBackfill(saved?: string | null, found?: string | null): string {
  return cleanPhonetic(saved) ? '' : cleanPhonetic(found)
}

/** What to write into a card without a phonetic; null when it has one or none was found. */
export function backfillCardPhonetic(
  card: Card,
  found: string,
): { phonetic: string; back?: string; backSkipped?: 'no-definitions' } | null {
  const phonetic = cleanPhonetic(found)
  if (!phonetic || cleanPhonetic(card.phonetic)) return null
  const { definitions: onBack = [], ...more } = parseCardBack(card.back)
  // Backs of former versions hold sentences and notes too, which a new one would lose.
  if (Object.keys(more).length > 0) return { phonetic }
  const written = parseCardDefinitions(card).filter(({ text }) => text)
  const definitions = written.length > 0 ? written : onBack
  if (definitions.length === 0) return { phonetic, backSkipped: 'no-definitions' }
  const [soundFilename] = soundNamesIn(card.front)
  return {
    phonetic,
    back: buildSummaryHtml({ word: cardWordOf(card), phonetic, soundFilename, definitions }),
  }
}

async function forgetSound(filename: string): Promise<void> {
  await db.media.where('filename').equals(filename).delete()
  invalidateMediaUrl(filename)
}
