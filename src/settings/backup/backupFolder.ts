/*
 * Keeps backups in a folder among the phone's documents, with a setting that remembers the size,
 * time and counts of each. The folder decides what exists: listing drops remembered entries whose
 * file is gone and examines files that have no entry. Saving a file does not record it; that takes
 * a separate call to `rememberBackupFile`. Saving and listing both wait for a cleanup that runs
 * once per run.
 */
import { db } from '../../db/schema'
import { SETTINGS } from '../../db/settingKeys'
import { readSetting, writeSetting } from '../../db/settings'
import { nativeBridge } from '../../platform/nativeBridge'
import { DOCUMENTS, readNativeFile, writeBlobToDocuments } from '../../platform/nativeFiles'
import { isRecord } from '../../utils/json'
import { BACKUP_EXTENSION } from './backupFormat'

/**
 * For a file without a remembered entry, `exportedAt` is its modification time and the counts in
 * `summary` are 0.
 */
export interface BackupFileMeta {
  fileName: string
  fileSize: number
  exportedAt: number
  summary: { decks: number; cards: number; books: number }
}

const BACKUP_FOLDER = 'Vantrel/backups'
/**
 * Added after the full name, so an unfinished file no longer ends in the backup extension and the
 * listing passes over it.
 */
const UNFINISHED_EXTENSION = '.tmp'

let initialisation: Promise<void> | undefined

/** The backups that the phone app keeps, newest first. */
export async function listBackupFiles(): Promise<BackupFileMeta[]> {
  if (!nativeBridge.isNative()) return []
  await initBackupFolder()
  // Before the listing: the entry of an export that ends meanwhile must not look stale.
  const known = new Map((await readBackupFilesMeta()).map((meta) => [meta.fileName, meta]))
  // Null stands for a folder that could not be read. Taking that for an empty folder would make
  // the next lines forget every remembered backup.
  const names = await listFolder(BACKUP_EXTENSION).catch(() => null)
  if (!names) return []
  const gone = [...known.keys()].filter((name) => !names.includes(name))
  if (gone.length > 0) await forgetBackupFiles(gone)
  // A file that vanishes before it can be examined gives null and is filtered out.
  const files = await Promise.all(names.map((name) => known.get(name) ?? examineFile(name)))
  return files.filter((file) => file !== null).sort((a, b) => b.exportedAt - a.exportedAt)
}

/** A half-written backup never carries the name of a finished one. */
export async function saveBackupToFolder(blob: Blob, fileName: string): Promise<void> {
  // The cleanup must be over before the new temporary file is written, or it could delete that
  // file.
  await initBackupFolder()
  // Repeated for each export, as the cleanup runs only once and the folder may have been removed
  // since.
  await createFolder()
  const { path } = locate(fileName)
  const unfinished = path + UNFINISHED_EXTENSION
  await writeBlobToDocuments(blob, unfinished)
  // Reached only when the write succeeded. After a failed one the temporary file stays until the
  // cleanup of a later run.
  await nativeBridge.filesystem.rename({ from: unfinished, to: path, directory: DOCUMENTS })
}

export function rememberBackupFile(meta: BackupFileMeta): Promise<void> {
  return updateBackupFilesMeta((list) => [...list, meta])
}

/**
 * The entry is forgotten even if the file could not be deleted, for instance because it was
 * already gone.
 */
export async function deleteBackupFile(fileName: string): Promise<void> {
  await deleteQuietly(fileName)
  await forgetBackupFiles([fileName])
}

export async function shareBackupFile(fileName: string): Promise<void> {
  const { uri } = await nativeBridge.filesystem.getUri(locate(fileName))
  await nativeBridge.share.share({
    title: 'Vantrel 数据备份',
    text: `Vantrel 数据备份 — ${fileName}`,
    url: uri,
    dialogTitle: '分享备份文件',
  })
}

export async function openBackupFile(fileName: string): Promise<File> {
  const { uri } = await nativeBridge.filesystem.getUri(locate(fileName))
  return readNativeFile(uri, fileName, 'application/octet-stream')
}

/** Once per run, and before the first export: removes what interrupted exports left. */
function initBackupFolder(): Promise<void> {
  // Callers share one promise, so the cleanup cannot run twice or beside an export. Errors are
  // logged and swallowed: a failed cleanup does not block a backup, and it is not tried again in
  // this run.
  initialisation ??= createFolder()
    .then(async () => {
      for (const name of await listFolder(UNFINISHED_EXTENSION)) await deleteQuietly(name)
    })
    .catch((error) => console.error('[backupManager] init failed:', error))
  return initialisation
}

/** The plugin rejects when the folder exists. */
function createFolder(): Promise<void> {
  return nativeBridge.filesystem
    .mkdir({ path: BACKUP_FOLDER, directory: DOCUMENTS, recursive: true })
    .catch(() => {})
}

async function listFolder(extension: string): Promise<string[]> {
  const { files } = await nativeBridge.filesystem.readdir({
    path: BACKUP_FOLDER,
    directory: DOCUMENTS,
  })
  return files.map(({ name }) => name).filter((name) => name.endsWith(extension))
}

function deleteQuietly(fileName: string): Promise<void> {
  return nativeBridge.filesystem.deleteFile(locate(fileName)).catch(() => {})
}

/** For a file that was put into the folder by hand. */
async function examineFile(fileName: string): Promise<BackupFileMeta | null> {
  try {
    const { size, mtime } = await nativeBridge.filesystem.stat(locate(fileName))
    const summary = { decks: 0, cards: 0, books: 0 }
    // Without a modification time the current time is used, which sorts the file among the newest.
    return { fileName, fileSize: size || 0, exportedAt: mtime || Date.now(), summary }
  } catch {
    return null
  }
}

function locate(fileName: string) {
  return { path: `${BACKUP_FOLDER}/${fileName}`, directory: DOCUMENTS } as const
}

async function readBackupFilesMeta(): Promise<BackupFileMeta[]> {
  const list = (await readSetting(SETTINGS.backupFiles)) as BackupFileMeta[]
  // Drops entries without a summary object, so that callers can read its counts. As updates start
  // from this list, the next write removes such entries for good.
  return list.filter((meta) => isRecord(meta?.summary))
}

function forgetBackupFiles(names: string[]): Promise<void> {
  return updateBackupFilesMeta((list) => list.filter(({ fileName }) => !names.includes(fileName)))
}

function updateBackupFilesMeta(
  change: (list: BackupFileMeta[]) => BackupFileMeta[],
): Promise<void> {
  // Reading and writing share one transaction, so two updates at the same time follow each other
  // and neither overwrites the other's entry.
  return db.transaction('rw', db.settings, async () => {
    await writeSetting(SETTINGS.backupFiles, change(await readBackupFilesMeta()))
  })
}
