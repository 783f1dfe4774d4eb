import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'
import { loadSqlite, type SqliteDatabase } from '../../utils/sqlite'
import { fetchDictBytes, fetchDictSize } from './download'
import { DictOpfsPool, readPooledFile } from './filePool'
import { type DictionaryQueries, prepareQueries } from './queries'
import { adoptNextFile, downloadForNextStart, keepForNextStart, STORED_FILE } from './storedFiles'

const POOL_DIRECTORY = '/nuvik-dict'
const PAGE_CACHE_KIB = 8192

/** Kept for another attempt after a failed one: the engine knows a file layer's name only once. */
let registeredPool: DictOpfsPool | undefined

/**
 * Opens the stored dictionary, or else a copy in memory: in a second tab, with a full
 * disk, or on a platform without private files. Null when neither works.
 */
export async function initDictionaryBackend(): Promise<DictionaryQueries | null> {
  if (hasSyncAccessHandles()) {
    try {
      return await openPoolDictionary()
    } catch (error) {
      console.warn('[dict.worker] pool backend failed, trying the memory backend:', error)
    }
  }
  try {
    return await openMemoryDictionary()
  } catch (error) {
    console.error('[dict.worker] memory backend failed:', error)
  }
  console.error('[dict.worker] all dictionary backends failed')
  return null
}

/** Serves a new download from memory when the open dictionary can no longer be read. */
export async function replaceDamagedDictionary(): Promise<DictionaryQueries> {
  const [sqlite, bytes] = await Promise.all([loadSqlite(), fetchDictBytes()])
  replaceAtNextStart(bytes)
  return prepareOrClose(sqlite.openBytes(bytes), { allowMissingTables: true })
}

function replaceAtNextStart(bytes: Uint8Array): void {
  if (!registeredPool) return
  try {
    keepForNextStart(registeredPool, bytes)
  } catch (error) {
    console.warn('[dict.worker] the damaged dictionary was not replaced:', error)
  }
}

function hasSyncAccessHandles(): boolean {
  return 'createSyncAccessHandle' in (globalThis.FileSystemFileHandle?.prototype ?? {})
}

async function openPoolDictionary(): Promise<DictionaryQueries> {
  const sqlite = await loadSqlite()
  if (!registeredPool) {
    registeredPool = await DictOpfsPool.open(POOL_DIRECTORY)
    sqlite.registerVfs(registeredPool)
  }
  const pool = registeredPool
  const open = () =>
    prepareOrClose(sqlite.open(STORED_FILE, SQLite.SQLITE_OPEN_READONLY, pool.name))

  const servedSize = fetchDictSize()
  adoptNextFile(pool)
  if (pool.hasFile(STORED_FILE)) {
    try {
      const dictionary = open()
      void update(pool, servedSize)
      return dictionary
    } catch (error) {
      // A newer one may have the tables that this one lacks.
      if (isUpToDate(pool.fileDataSize(STORED_FILE), await servedSize)) throw error
    }
  }
  await downloadForNextStart(pool, await servedSize)
  adoptNextFile(pool)
  return open()
}

/** Never fails: the stored dictionary serves on, and the next start goes on with the download. */
async function update(pool: DictOpfsPool, servedSize: Promise<number>): Promise<void> {
  try {
    const size = await servedSize
    if (!isUpToDate(pool.fileDataSize(STORED_FILE), size)) await downloadForNextStart(pool, size)
  } catch (error) {
    console.warn('[dict.worker] the newer dictionary was not stored:', error)
  }
}

/** A second tab reads the file that the first one has stored. A damaged one is replaced. */
async function openMemoryDictionary(): Promise<DictionaryQueries> {
  const [sqlite, stored] = await Promise.all([
    loadSqlite(),
    readPooledFile(POOL_DIRECTORY, STORED_FILE).catch(() => undefined),
  ])
  const open = (bytes: Uint8Array) =>
    prepareOrClose(sqlite.openBytes(bytes), { allowMissingTables: true })
  if (stored) {
    try {
      return open(stored)
    } catch (error) {
      console.warn('[dict.worker] the stored dictionary is damaged:', error)
    }
  }
  const bytes = await fetchDictBytes()
  if (stored) replaceAtNextStart(bytes)
  return open(bytes)
}

/** A new dictionary is told by its size. Without a connection the stored one serves. */
function isUpToDate(storedSize: number, servedSize: number): boolean {
  return storedSize > 0 && (servedSize === storedSize || servedSize < 0)
}

function prepareOrClose(database: SqliteDatabase, options?: { allowMissingTables: boolean }) {
  try {
    // Nobody else writes the file; without this, every statement would read its header again.
    database.query('PRAGMA locking_mode = EXCLUSIVE')
    // The default of 2 MB is less than the headword index, which every book's analysis walks.
    database.query(`PRAGMA cache_size = -${PAGE_CACHE_KIB}`)
    return prepareQueries(database, options)
  } catch (error) {
    database.close()
    throw error
  }
}
