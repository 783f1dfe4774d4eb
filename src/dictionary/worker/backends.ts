import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'
import { loadSqlite, type SqliteDatabase, type SqliteEngine } from '../../utils/sqlite'
import { fetchDictBytes, fetchDictSize } from './download'
import { DictOpfsPool, readPooledFile } from './filePool'
import { type DictionaryQueries, prepareQueries } from './queries'

const POOL_DIRECTORY = '/nuvik-dict'
const STORED_FILE = 'dict.db'

/** Kept for another attempt after a failed one: the engine knows a file layer's name only once. */
let registeredPool: DictOpfsPool | undefined

/**
 * Opens the stored dictionary, or else a downloaded one in memory: in a second tab, with a full
 * disk, or on a platform without private files. Null when neither works.
 */
export async function openDictionary(): Promise<DictionaryQueries | null> {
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

function hasSyncAccessHandles(): boolean {
  return 'createSyncAccessHandle' in (globalThis.FileSystemFileHandle?.prototype ?? {})
}

async function openPoolDictionary(): Promise<DictionaryQueries> {
  const servedSize = fetchDictSize()
  const sqlite = await loadSqlite()
  if (!registeredPool) {
    registeredPool = await DictOpfsPool.open(POOL_DIRECTORY)
    sqlite.registerVfs(registeredPool)
  }
  await updateStoredFile(sqlite, registeredPool, await servedSize)
  return prepareOrClose(sqlite.open(STORED_FILE, SQLite.SQLITE_OPEN_READONLY, registeredPool.name))
}

/** A new dictionary is told by its size. Without a connection the stored one serves. */
async function updateStoredFile(sqlite: SqliteEngine, pool: DictOpfsPool, servedSize: number) {
  const storedSize = pool.fileDataSize(STORED_FILE)
  const isStored = storedSize > 0
  if (isStored && (servedSize === storedSize || servedSize < 0)) return

  const bytes = await fetchDictBytes().catch((error) => {
    if (!isStored) throw error
    console.warn('[dict.worker] download failed, keeping the stored dictionary:', error)
  })
  if (!bytes || bytes.length === storedSize) return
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

async function openMemoryDictionary(): Promise<DictionaryQueries> {
  const [sqlite, bytes] = await Promise.all([loadSqlite(), fetchOrReadStored()])
  return prepareOrClose(sqlite.openBytes(bytes), { allowMissingTables: true })
}

/** Offline, a second tab reads the file that the first one has stored. */
async function fetchOrReadStored(): Promise<Uint8Array> {
  try {
    return await fetchDictBytes()
  } catch (error) {
    const stored = await readPooledFile(POOL_DIRECTORY, STORED_FILE).catch(() => undefined)
    if (stored) return stored
    throw error
  }
}

function prepareOrClose(database: SqliteDatabase, options?: { allowMissingTables: boolean }) {
  try {
    // Nobody else writes the file; without this, every statement would read its header again.
    database.query('PRAGMA locking_mode = EXCLUSIVE')
    return prepareQueries(database, options)
  } catch (error) {
    database.close()
    throw error
  }
}
