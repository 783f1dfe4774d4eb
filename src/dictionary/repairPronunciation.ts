/*
 * Replaces the stored audio of a word with a fresh download, and works out the phonetic and
 * rebuilt back for a card that lacks one. The repair changes the media store and the card audio
 * URL itself, but card text is only returned as a proposal: the caller has to write the new front
 * or back.
 */
import {
  buildSummaryHtml,
  type Card,
  db,
  downloadPronunciation,
  getMediaRecord,
  getMediaUrl,
  invalidateMediaUrl,
  pronunciationFileName,
  storeMedia,
  ttsFailureKind,
} from '../db/database'
import { stopCardAudio } from '../study/card/cardAudio'
import { parseCardDefinitions } from '../study/card/cardBackData'
import { setCardAudioUrl } from '../study/card/cardMedia'
import { soundNamesIn } from '../study/card/mediaNames'
import { stopPronunciation } from '../study/pronunciationPlayer'
import { cleanPhonetic, type PronunciationRepair, sameBytes } from '../study/pronunciationRepair'

/** Downloads a word's pronunciation again and puts it in the place of the stored one. */
export async function repairPronunciation(
  word: string,
  currentSound?: string,
): Promise<PronunciationRepair> {
  if (!word.trim()) {
    // A blank word ends here, before a file name is made or anything is downloaded.
    return { ok: false, filename: currentSound ?? '', changed: false, failure: 'not-found' }
  }
  const filename = pronunciationFileName(word.trim())
  try {
    const { blob, source } = await downloadPronunciation(word)
    const stored = await getMediaRecord(filename)
    // Compared before storing, because storing under the same name would leave no old bytes to
    // compare. A word without a record counts as changed.
    const changed = !stored || !sameBytes(await bytesOf(stored.data), await blob.arrayBuffer())
    stopPronunciation()
    stopCardAudio()
    await storeMedia(filename, blob, 'audio/mpeg', undefined, source)
    const isRenamed = !!currentSound && currentSound !== filename
    // The old sound goes only after the new one is stored, so a failed download leaves it in
    // place. The card's front still names it until the caller applies `frontRewrite`.
    if (isRenamed) await forgetSound(currentSound)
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

/** What to write into a card without a phonetic; null when it has one or none was found. */
export function backfillCardPhonetic(
  card: Card,
  found: string,
): { phonetic: string; back?: string; backSkipped?: 'no-definitions' } | null {
  const phonetic = cleanPhonetic(found)
  // A phonetic that the card already has is never overwritten.
  if (!phonetic || cleanPhonetic(card.phonetic)) return null
  const definitions = parseCardDefinitions(card).filter(({ text }) => text)
  // Without definitions no back is built, so the caller gets the phonetic alone.
  if (definitions.length === 0) return { phonetic, backSkipped: 'no-definitions' }
  // Undefined when the front has no sound.
  const [soundFilename] = soundNamesIn(card.front)
  return {
    phonetic,
    back: buildSummaryHtml({ word: card.word, phonetic, soundFilename, definitions }),
  }
}

async function forgetSound(filename: string): Promise<void> {
  await db.media.where('filename').equals(filename).delete()
  invalidateMediaUrl(filename)
}

function bytesOf(data: Blob | ArrayBuffer): Promise<ArrayBuffer> | ArrayBuffer {
  return data instanceof Blob ? data.arrayBuffer() : data
}
