import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'
import { loadSqlite, type SqliteDatabase, type SqliteEngine } from '../../utils/sqlite'
import { fetchDictBytes, fetchDictSize } from './download'
import { DictOpfsPool, readPooledFile } from './filePool'
import { type DictionaryQueries, prepareQueries } from './queries'

const POOL_DIRECTORY = '/nuvik-dict'
const STORED_FILE = 'dict.db'
const PAGE_CACHE_KIB = 8192

/** Kept for another attempt after a failed one: the engine knows a file layer's name only once. */
let registeredPool: DictOpfsPool | undefined

/**
 * Opens the stored dictionary, or else a copy in memory: in a second tab, with a full
 * disk, or on a platform without private files. Null when neither works.
 */
export async function initDictionaryBackend(): Promise<DictionaryQueries | null> {
  const servedSize = fetchDictSize()
  if (hasSyncAccessHandles()) {
    try {
      return await openPoolDictionary(servedSize)
    } catch (error) {
      console.warn('[dict.worker] pool backend failed, trying the memory backend:', error)
    }
  }
  try {
    return await openMemoryDictionary(servedSize)
  } catch (error) {
    console.error('[dict.worker] memory backend failed:', error)
  }
  console.error('[dict.worker] all dictionary backends failed')
  return null
}

/** Serves a new download from memory when the open dictionary can no longer be read. */
export async function replaceDamagedDictionary(): Promise<DictionaryQueries> {
  const [sqlite, bytes] = await Promise.all([loadSqlite(), fetchDictBytes()])
  storeForNextStart(sqlite, bytes)
  return prepareOrClose(sqlite.openBytes(bytes), { allowMissingTables: true })
}

function storeForNextStart(sqlite: SqliteEngine, bytes: Uint8Array): void {
  if (!registeredPool) return
  try {
    importDictFile(sqlite, registeredPool, bytes)
  } catch (error) {
    console.warn('[dict.worker] the damaged dictionary was not replaced:', error)
  }
}

function hasSyncAccessHandles(): boolean {
  return 'createSyncAccessHandle' in (globalThis.FileSystemFileHandle?.prototype ?? {})
}

async function openPoolDictionary(servedSize: Promise<number>): Promise<DictionaryQueries> {
  const sqlite = await loadSqlite()
  if (!registeredPool) {
    registeredPool = await DictOpfsPool.open(POOL_DIRECTORY)
    sqlite.registerVfs(registeredPool)
  }
  await updateStoredFile(sqlite, registeredPool, await servedSize)
  return prepareOrClose(sqlite.open(STORED_FILE, SQLite.SQLITE_OPEN_READONLY, registeredPool.name))
}

async function updateStoredFile(sqlite: SqliteEngine, pool: DictOpfsPool, servedSize: number) {
  const storedSize = pool.fileDataSize(STORED_FILE)
  if (isUpToDate(storedSize, servedSize)) return

  const bytes = await fetchDictBytes().catch((error) => {
    if (storedSize <= 0) throw error
    console.warn('[dict.worker] download failed, keeping the stored dictionary:', error)
  })
  if (bytes && bytes.length !== storedSize) importDictFile(sqlite, pool, bytes)
}

function importDictFile(sqlite: SqliteEngine, pool: DictOpfsPool, bytes: Uint8Array): void {
  pool.xDelete(STORED_FILE)
  // Created by the engine, the file gets the main-database flag, without which the next start frees it.
  const flags = SQLite.SQLITE_OPEN_READWRITE | SQLite.SQLITE_OPEN_CREATE
  sqlite.open(STORED_FILE, flags, pool.name).close()
  try {
    pool.importFileBytes(STORED_FILE, bytes)
  } catch (error) {
    pool.xDelete(STORED_FILE)
    throw error
  }
}

/**
 * A second tab reads the file that the first one has stored, unless a newer one can be downloaded.
 * A damaged file is replaced for the next start.
 */
async function openMemoryDictionary(servedSize: Promise<number>): Promise<DictionaryQueries> {
  const [sqlite, stored] = await Promise.all([
    loadSqlite(),
    readPooledFile(POOL_DIRECTORY, STORED_FILE).catch(() => undefined),
  ])
  const open = (bytes: Uint8Array) =>
    prepareOrClose(sqlite.openBytes(bytes), { allowMissingTables: true })
  let isDamaged = false
  if (stored && isUpToDate(stored.length, await servedSize)) {
    try {
      return open(stored)
    } catch (error) {
      console.warn('[dict.worker] the stored dictionary is damaged:', error)
      isDamaged = true
    }
  }
  const bytes = await fetchDictBytes().catch((error) => {
    if (!stored) throw error
    return stored
  })
  if (isDamaged && bytes !== stored) storeForNextStart(sqlite, bytes)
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
