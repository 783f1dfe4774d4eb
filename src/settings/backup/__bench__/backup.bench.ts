/*
 * Measures exporting and restoring a large backup, each beside a bare run that does only the zip
 * and database work. Both benches share one archive in module state, which fillAndExport makes
 * once by filling the database and exporting it. The setup must therefore run before anything
 * reads that archive, and the teardown empties the tables again.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { memoryGrowth } from '../../../../scripts/bench/gauges'
import { fillDatabase, YEARS_OF_STUDY } from '../../../../tests/fixtures/database'
import { bareTransaction } from '../../../db/__bench__/bareTransaction'
import { db } from '../../../db/database'
import { buildBackupArchive } from '../backupExport'
import type { BackupState } from '../backupFormat'
import { createArchiveWriter, openArchive } from '../backupZip'
import { readBackupFile } from '../restore/readBackupFile'
import { restoreBackup } from '../restore/restoreBackup'

/**
 * 32 books of 5 MB make 160 MB, and 2000 media files of 20 KB make about 40 MB, together the 200
 * MB named below.
 */
const BOOKS = { count: 32, kilobytes: 5120 }
const MEDIA = { count: 2000, kilobytes: 20 }
const SIZE = '50,000 cards, 200,000 reviews, 200 MB of files'

let backup: Blob
let entries: Map<string, Blob>

/**
 * The size is read through a function because no archive exists yet when this module loads.
 */
const gauge = memoryGrowth('twice the archive', () => 2 * backup.size)

const clearDatabase = async () => void (await Promise.all(db.tables.map((table) => table.clear())))

/**
 * Random bytes hardly compress, so the archive stays about as large as its files. The size should
 * be a multiple of 20: 5120 gives 256 chunks.
 */
function noise(kilobytes: number): Blob {
  // getRandomValues refuses more than 65,536 bytes in one call, hence chunks of 20,480.
  return new Blob(
    Array.from({ length: kilobytes / 20 }, () => crypto.getRandomValues(new Uint8Array(20 * 1024))),
  )
}

/** Filling takes longer than either bench, so both use the same archive. */
async function fillAndExport(): Promise<void> {
  if (backup) return
  await clearDatabase()
  await fillDatabase({ ...YEARS_OF_STUDY, logsPerCard: 5 })
  for (let i = 0; i < BOOKS.count; i++) {
    const data = noise(BOOKS.kilobytes)
    await db.books.add({
      title: `Book ${i}`,
      author: '',
      coverUrl: '',
      filename: `${i}.epub`,
      data,
      size: data.size,
      addedAt: i,
    })
  }
  await db.media.bulkAdd(
    Array.from({ length: MEDIA.count }, (_, i) => ({
      filename: `${i}.mp3`,
      data: noise(MEDIA.kilobytes),
      mimeType: 'audio/mpeg',
      createdAt: i,
    })),
  )
  backup = (await buildBackupArchive()).blob
}

async function unzipBackup(): Promise<Map<string, Blob>> {
  const zip = await openArchive(backup)
  const files = new Map<string, Blob>()
  for (const name of zip.names) files.set(name, await zip.read(name))
  return files
}

export const backupExport: Bench = {
  name: `backup export: ${SIZE}`,
  rounds: 1,
  warmUps: 0,
  gauge,
  async setup() {
    await fillAndExport()
    // Unzipped ahead, so that the bare run only has to write the entries.
    entries = await unzipBackup()
  },
  ours: async () => void (await buildBackupArchive()),
  async bare() {
    const archive = createArchiveWriter()
    for (const [name, content] of entries) await archive.add(name, content)
    await archive.finish()
  },
  teardown: clearDatabase,
}

export const backupRestore: Bench = {
  name: `backup restore: ${SIZE}`,
  rounds: 1,
  warmUps: 0,
  gauge,
  setup: fillAndExport,
  async ours() {
    // Both runs start from empty tables, so that added rows cannot clash with those of an earlier
    // run.
    await clearDatabase()
    await restoreBackup(await readBackupFile(backup))
  },
  async bare() {
    await clearDatabase()
    const files = await unzipBackup()
    const state: BackupState = JSON.parse(await files.get('state.json')!.text())
    await bareTransaction('readwrite', ['cards', 'revlogs', 'media'], ([cards, revlogs, media]) => {
      for (const card of state.cardSchedule) cards!.add(card)
      // An exported review names its card by cardOldId, which becomes the cardId of the stored
      // row.
      for (const log of state.revlogs) revlogs!.add({ ...log, cardId: log.cardOldId })
      // The slash tells files in folders from top-level entries such as state.json, which is no
      // media row.
      for (const [filename, data] of files)
        if (filename.includes('/')) media!.add({ filename, data })
    })
  },
  teardown: clearDatabase,
}
