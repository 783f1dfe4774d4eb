import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { loadSqlite, type SqliteEngine } from '../src/utils/sqlite.ts'

/** Loads the app's SQLite engine under Node; after this, `loadSqlite()` works there too. */
export function loadNodeSqlite(): Promise<SqliteEngine> {
  const file = createRequire(import.meta.url).resolve('wa-sqlite/dist/wa-sqlite.wasm')
  return loadSqlite(readFileSync(file))
}
