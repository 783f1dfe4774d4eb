/*
 * Exports backups into a device folder whose file calls are answered from an in-memory map, and
 * checks what is left there. The tests start with three backups, the number at which another
 * export has to replace the oldest one. `confirmBackupExport` resolves while the export is still
 * running, so changes made right after it happen during the export, and `finishedExport` waits for
 * its end. The map's insertion order stands for the age of the files, so expected name lists read
 * from oldest to newest.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { db, getSetting, storeMedia } from '../../../db/database'
import { nativeBridge } from '../../../platform/nativeBridge'
import { listBackupFiles, rememberBackupFile } from '../backupFolder'
import {
  confirmBackupExport,
  isExporting,
  requestBackupExport,
  runAsOnlyRestore,
  takeBackupExportResult,
} from '../backupManager'
import { readBackupFile } from '../restore/readBackupFile'
import { restoreBackup } from '../restore/restoreBackup'

/**
 * Copied before a test patches the bridge. The bridge is one object shared with the code under
 * test, so `afterEach` has to write these members back into it rather than replace it.
 */
const browserBridge = { ...nativeBridge }
/** The folder's files as binary strings, the oldest first. */
const folder = new Map<string, string>()
const nameOf = (path: string) => path.split('/').at(-1)!

async function finishedExport() {
  await expect.poll(isExporting).toBe(false)
  return takeBackupExportResult()!
}

/**
 * The map holds one character per byte, as `atob` yields them. A text encoder would turn each code
 * from 128 on into two bytes and break the archive.
 */
const readFromFolder = (name: string) =>
  readBackupFile(new Blob([Uint8Array.from(folder.get(name)!, (byte) => byte.charCodeAt(0))]))

beforeEach(async () => {
  await Promise.all(db.tables.map((table) => table.clear()))
  folder.clear()
  for (const name of ['a.nuvik', 'b.nuvik', 'c.nuvik']) folder.set(name, 'PK')
  nativeBridge.isNative = () => true
  nativeBridge.filesystem = {
    ...nativeBridge.filesystem,
    mkdir: () => Promise.reject(new Error('exists')),
    readdir: async () => ({ files: [...folder.keys()].map((name) => ({ name })) }),
    writeFile: async ({ path, data }) => folder.set(nameOf(path), atob(data)),
    appendFile: async ({ path, data }) =>
      void folder.set(nameOf(path), folder.get(nameOf(path)) + atob(data)),
    // A new key goes to the end of the map, so a renamed file becomes the newest one.
    rename: async ({ from, to }) =>
      void folder.set(nameOf(to), folder.get(nameOf(from))!).delete(nameOf(from)),
    deleteFile: async ({ path }) => void folder.delete(nameOf(path)),
    // The age comes from the position: a.nuvik gets 1, b.nuvik 2 and c.nuvik 3.
    stat: async ({ path }) => ({ size: 2, mtime: [...folder.keys()].indexOf(nameOf(path)) + 1 }),
    getUri: async ({ path }) => ({ uri: path }),
  }
})

afterEach(() => {
  vi.restoreAllMocks()
  Object.assign(nativeBridge, browserBridge)
})

test('at the limit a confirmed export replaces the oldest backup with a readable one', async () => {
  // What an interrupted export left must not be offered as the oldest backup, and it is gone by
  // the end.
  folder.set('interrupted.nuvik.tmp', '')
  // `getRandomValues` fills at most 65,536 bytes a call, hence 40 pieces, 2,621,440 bytes in all.
  const noise = Array.from({ length: 40 }, () => crypto.getRandomValues(new Uint8Array(65_536)))
  await storeMedia('noise.wav', new Blob(noise), 'audio/wav')
  expect(await requestBackupExport()).toEqual({ needConfirm: true, oldestFile: 'a.nuvik' })
  expect(isExporting()).toBe(false)

  await confirmBackupExport()
  expect(await requestBackupExport()).toEqual({ needConfirm: false })
  const { fileName, fileSize } = await finishedExport()
  expect([...folder.keys()]).toEqual(['b.nuvik', 'c.nuvik', fileName])
  expect((await listBackupFiles())[0]).toMatchObject({ fileName, fileSize })
  const backup = await readFromFolder(fileName)
  expect((await backup.zip.read('media/noise.wav')).size).toBe(40 * 65_536)

  await confirmBackupExport()
  await expect(restoreBackup(backup)).rejects.toThrow('正在导出备份')
  // Waits so that the export does not outlive the patched bridge.
  await finishedExport()
})

test('a failed export costs no backup', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // All three old backups must outlast this error, so the oldest may go only after the new file
  // has its final name.
  vi.spyOn(nativeBridge.filesystem, 'rename').mockRejectedValue(new Error('disk full'))
  await confirmBackupExport()
  expect(await finishedExport()).toMatchObject({ success: false, error: 'disk full' })
  expect(await listBackupFiles()).toHaveLength(3)
})

test('no backup is deleted when the user made room during the export', async () => {
  await confirmBackupExport()
  // Two old files and the new one make three, so nothing has to go. The files must therefore be
  // counted again after the confirmation.
  folder.delete('b.nuvik')
  const { fileName } = await finishedExport()
  expect([...folder.keys()]).toEqual(['a.nuvik', 'c.nuvik', fileName])
})

test('a half-restored database is not exported', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The export has to end inside the callback, as only there it counts as running during a
  // restore.
  const result = await runAsOnlyRestore(() => confirmBackupExport().then(finishedExport))
  expect(result.success).toBe(false)
  expect([...folder.keys()]).toEqual(['a.nuvik', 'b.nuvik', 'c.nuvik'])
})

test('an export is a success even when its counts cannot be stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(db.settings, 'put').mockRejectedValue(new Error('disk full'))
  await confirmBackupExport()
  const { success, fileName } = await finishedExport()
  expect(success).toBe(true)
  expect([...folder.keys()]).toEqual(['b.nuvik', 'c.nuvik', fileName])
})

test('what is known of a file is dropped when it is gone, not when the listing fails', async () => {
  const summary = { decks: 1, cards: 2, books: 3 }
  await rememberBackupFile({ fileName: 'a.nuvik', fileSize: 2, exportedAt: 99, summary })
  // Fails once only. The empty list that follows must not be taken for an empty folder, or the
  // remembered summary would be lost before the second listing.
  vi.spyOn(nativeBridge.filesystem, 'readdir').mockRejectedValueOnce(new Error('busy'))
  expect(await listBackupFiles()).toEqual([])
  expect((await listBackupFiles())[0]).toMatchObject({ fileName: 'a.nuvik', summary })
  folder.delete('a.nuvik')
  await listBackupFiles()
  expect(await getSetting('backup_files_meta')).toBe('[]')
})
