import { addMediaFiles, addPackFiles } from '../../../db/database'
import { SETTINGS } from '../../../db/settingKeys'
import { type ApkgMediaMap, getMimeType, rewriteMediaRefs } from '../../../decks/pack/packMedia'
import { parseJsonRecord } from '../../../utils/json'
import { collectMediaRefs, renameMedia } from '../../../utils/markup/mediaNames'
import { formatProgress } from '../../../utils/text/formatCount'
import {
  type BackupCardEntry,
  type BackupMediaEntry,
  type BackupState,
  MEDIA_FIELDS,
  pickFields,
} from '../backupFormat'
import type { ReportStep } from './restoreSteps'
import type { UnpackedFiles } from './unpackFolders'

const FILES_PER_WRITE = 50

type MediaInfo = Partial<BackupMediaEntry>

/**
 * Adds the files that the device lacks and resolves with the backup's cards, which name them. Packs
 * call different pictures alike, so a pack's file gets a free name where its own is taken. Other
 * files are recordings, of which the device's is as good.
 */
export async function restoreMedia(
  files: UnpackedFiles,
  listed: BackupMediaEntry[],
  { cardSchedule, settings }: BackupState,
  report: ReportStep,
): Promise<{ cards: BackupCardEntry[]; newNames: ReadonlyMap<string, string> }> {
  const mediaMap = settings.find(({ key }) => key === SETTINGS.packMediaMap.key)?.value
  const cards = nameNumberedPictures(cardSchedule, parseJsonRecord(mediaMap) as ApkgMediaMap)
  const ofPacks = collectMediaRefs(cards.map(sidesOf))

  const infos = new Map(listed.map((info) => [info.filename, info]))
  const newNames = new Map<string, string>()
  const names = [...files.keys()]
  for (let start = 0; start < names.length; start += FILES_PER_WRITE) {
    const batch = names.slice(start, start + FILES_PER_WRITE).map((filename) => ({
      ...pickFields<MediaInfo, keyof MediaInfo>(infos.get(filename) ?? {}, MEDIA_FIELDS),
      filename,
      mimeType: infos.get(filename)?.mimeType || getMimeType(filename),
      data: files.get(filename)!,
    }))
    await addMediaFiles(batch.filter(({ filename }) => !ofPacks.has(filename)))
    const packFiles = batch.filter(({ filename }) => ofPacks.has(filename))
    const contents = await Promise.all(packFiles.map(({ data }) => data.arrayBuffer()))
    const stored = await addPackFiles(
      packFiles.map(({ data: _, ...file }, at) => ({
        ...file,
        bytes: new Uint8Array(contents[at]!),
      })),
    )
    for (const [at, { filename }] of packFiles.entries()) {
      if (stored[at]!.filename !== filename) newNames.set(filename, stored[at]!.filename)
    }
    for (const { filename } of batch) files.delete(filename)
    const done = start + batch.length
    report(
      50 + Math.round((16 * done) / names.length),
      `恢复媒体 ${formatProgress(done, names.length)}`,
    )
  }
  return {
    newNames,
    cards: newNames.size > 0 ? changeSides(cards, (html) => renameMedia(html, newNames)) : cards,
  }
}

/** Former versions kept one list of numbers for all packs, and the device may have another. */
function nameNumberedPictures(cards: BackupCardEntry[], map?: ApkgMediaMap): BackupCardEntry[] {
  return map ? changeSides(cards, (html) => rewriteMediaRefs(html, map)) : cards
}

function changeSides(
  cards: BackupCardEntry[],
  change: (html: string) => string,
): BackupCardEntry[] {
  return cards.map((card) => {
    if (!card.guid) return card
    const { front, back } = sidesOf(card)
    return { ...card, front: change(front), ...(card.back != null && { back: change(back) }) }
  })
}

/** Only of pack cards: the others name the app's own recordings. */
function sidesOf({ guid, front, back }: BackupCardEntry) {
  return guid ? { front: front ?? '', back: back ?? '' } : { front: '', back: '' }
}
