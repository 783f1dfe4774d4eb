/// <reference types="wa-sqlite" />
import createEngine from 'wa-sqlite/dist/wa-sqlite.mjs'
import { MemoryVFS } from 'wa-sqlite/src/examples/MemoryVFS.js'
import * as SQLite from 'wa-sqlite/src/sqlite-constants.js'

/** Integers come as numbers, which is exact up to 2^53. */
export type SqlValue = string | number | Uint8Array | null
export type SqlRow = SqlValue[]

/** Every call runs to its end at once, so uses of a shared statement never interleave. */
interface SqliteStatement {
  /** Binds the values by position and returns all rows. */
  all: (...values: SqlValue[]) => SqlRow[]
}

export interface SqliteDatabase {
  /** Throws when the statement names a table or column that does not exist. */
  prepare: (sql: string) => SqliteStatement
  /** Prepares one statement, runs it once and returns its rows. */
  query: (sql: string, ...values: SqlValue[]) => SqlRow[]
  /** Also finalizes the prepared statements. */
  close: () => void
}

interface MemoryDatabase extends SqliteDatabase {
  /** A copy of the database file as it is now. */
  toBytes: () => Uint8Array<ArrayBuffer>
}

export interface SqliteEngine {
  registerVfs: (vfs: { name: string }) => void
  /** Opens a file of a registered file layer with SQLite's open flags. */
  open: (fileName: string, flags: number, vfsName: string) => SqliteDatabase
  /** Opens a database file in memory, or an empty one. The engine may write to the given bytes. */
  openBytes: (bytes?: Uint8Array) => MemoryDatabase
}

/** The members of the WebAssembly module that we use; pointers are numbers. */
type Wasm = Record<`_${string}`, (...args: number[]) => number> & {
  HEAPU8: Uint8Array
  getValue: (pointer: number, type: '*') => number
  UTF8ToString: (pointer: number) => string
  ccall: (name: string, returns: 'number', types: string[], args: unknown[]) => number
  registerVFS: (vfs: unknown, makeDefault: boolean) => number
}

/** Where a file's header says whether it is written and read with a write-ahead log. */
const JOURNAL_MODE_BYTES = [18, 20] as const

let engine: Promise<SqliteEngine> | undefined

/**
 * The one engine of this thread. A browser fetches its code; Node has to pass it in with the first
 * call (see `scripts/nodeSqlite.ts`).
 */
export function loadSqlite(wasmBinary?: Uint8Array): Promise<SqliteEngine> {
  engine ??= createEngine({ wasmBinary }).then(wrapEngine, (error: unknown) => {
    engine = undefined
    throw error
  })
  return engine
}

// The package's own wrapper is asynchronous throughout: a promise for every row.
function wrapEngine(wasm: Wasm): SqliteEngine {
  const memory = new MemoryVFS() as MemoryVFS & {
    mapNameToFile: Map<string, { name: string; flags: number; size: number; data: ArrayBufferLike }>
  }
  wasm.registerVFS(memory, false)
  let memoryFileCount = 0

  return {
    registerVfs: (vfs) => void wasm.registerVFS(vfs, true),
    open: (fileName, flags, vfsName) => openDatabase(wasm, fileName, flags, vfsName),
    openBytes(given = new Uint8Array()) {
      const bytes = given.byteLength === given.buffer.byteLength ? given : new Uint8Array(given)
      // A file in memory has no write-ahead log beside it, and can't be opened as if it had.
      if (bytes[JOURNAL_MODE_BYTES[0]] === 2) bytes.fill(1, ...JOURNAL_MODE_BYTES)
      const name = `memory-${++memoryFileCount}`
      const file = { name, flags: 0, size: bytes.length, data: bytes.buffer }
      memory.mapNameToFile.set(name, file)
      const database = openDatabase(wasm, name, SQLite.SQLITE_OPEN_READWRITE, memory.name)
      return {
        ...database,
        toBytes: () => new Uint8Array(file.data, 0, file.size).slice(),
        close() {
          database.close()
          memory.mapNameToFile.delete(name)
        },
      }
    },
  }
}

function openDatabase(wasm: Wasm, fileName: string, flags: number, vfs: string): SqliteDatabase {
  const statements = new Set<number>()
  const [opened, db] = withOutPointer(wasm, (out) =>
    wasm.ccall(
      'sqlite3_open_v2',
      'number',
      ['string', 'number', 'number', 'string'],
      [fileName, out, flags, vfs],
    ),
  )
  const lastError = () => new Error(wasm.UTF8ToString(wasm._sqlite3_errmsg!(db)))
  if (opened !== SQLite.SQLITE_OK) {
    const error = lastError()
    wasm._sqlite3_close!(db)
    throw error
  }

  const compile = (sql: string) => {
    const [result, statement] = withOutPointer(wasm, (out) =>
      wasm.ccall(
        'sqlite3_prepare_v2',
        'number',
        ['number', 'string', 'number', 'number', 'number'],
        [db, sql, -1, out, 0],
      ),
    )
    if (result !== SQLite.SQLITE_OK) throw lastError()
    return statement
  }

  const run = (statement: number, values: SqlValue[]) => {
    try {
      for (const [i, value] of values.entries()) {
        if (bindValue(wasm, statement, i + 1, value) !== SQLite.SQLITE_OK) throw lastError()
      }
      const rows: SqlRow[] = []
      for (;;) {
        const result = wasm._sqlite3_step!(statement)
        if (result === SQLite.SQLITE_DONE) return rows
        if (result !== SQLite.SQLITE_ROW) throw lastError()
        rows.push(readRow(wasm, statement))
      }
    } finally {
      wasm._sqlite3_reset!(statement)
    }
  }

  return {
    prepare(sql) {
      const statement = compile(sql)
      statements.add(statement)
      return { all: (...values) => run(statement, values) }
    },
    query(sql, ...values) {
      const statement = compile(sql)
      try {
        return run(statement, values)
      } finally {
        wasm._sqlite3_finalize!(statement)
      }
    },
    close() {
      for (const statement of statements) wasm._sqlite3_finalize!(statement)
      statements.clear()
      wasm._sqlite3_close!(db)
    },
  }
}

/** Calls a C function that hands back a pointer through an out-parameter. */
function withOutPointer(wasm: Wasm, call: (out: number) => number): [number, number] {
  const out = wasm._sqlite3_malloc!(4)
  try {
    return [call(out), wasm.getValue(out, '*')]
  } finally {
    wasm._sqlite3_free!(out)
  }
}

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

function bindValue(wasm: Wasm, statement: number, position: number, value: SqlValue): number {
  if (value === null) return wasm._sqlite3_bind_null!(statement, position)
  if (typeof value === 'number') {
    const bind = value === (value | 0) ? wasm._sqlite3_bind_int : wasm._sqlite3_bind_double
    return bind!(statement, position, value)
  }
  const isText = typeof value === 'string'
  const bytes = isText ? encoder.encode(value) : value
  // One byte more, since a null pointer would bind NULL in place of an empty value.
  const pointer = wasm._sqlite3_malloc!(bytes.length + 1)
  wasm.HEAPU8.set(bytes, pointer)
  const bind = isText ? wasm._sqlite3_bind_text : wasm._sqlite3_bind_blob
  return bind!(statement, position, pointer, bytes.length, wasm._getSqliteFree!())
}

function readRow(wasm: Wasm, statement: number): SqlRow {
  const row: SqlRow = []
  for (let i = 0, count = wasm._sqlite3_data_count!(statement); i < count; i++) {
    const type = wasm._sqlite3_column_type!(statement, i)
    if (type === SQLite.SQLITE_NULL) row.push(null)
    else if (type === SQLite.SQLITE_TEXT || type === SQLite.SQLITE_BLOB) {
      const pointer = wasm._sqlite3_column_blob!(statement, i)
      const end = pointer + wasm._sqlite3_column_bytes!(statement, i)
      const bytes = wasm.HEAPU8.subarray(pointer, end)
      row.push(type === SQLite.SQLITE_TEXT ? decoder.decode(bytes) : bytes.slice())
    } else row.push(wasm._sqlite3_column_double!(statement, i))
  }
  return row
}
