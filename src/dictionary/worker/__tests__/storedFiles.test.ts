/*
 * Plays through several starts of the app to check how a dictionary is downloaded, resumed and put
 * into service. Private files and the server are replaced by stubs in memory; each call of
 * `startApp` opens a new pool over the same files, as a restart would. A download is stored beside
 * the file in use and takes its place only when a later start adopts it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { loadNodeSqlite } from '../../../../scripts/nodeSqlite'
import { smallDictionary } from '../../../../tests/fixtures/dictionary'
import { DictOpfsPool } from '../filePool'
import type { SyncAccessHandle } from '../poolHeader'
import { adoptNextFile, downloadForNextStart, STORED_FILE } from '../storedFiles'

function memoryFile(): SyncAccessHandle {
  let bytes = new Uint8Array()
  const resize = (size: number) => {
    const resized = new Uint8Array(size)
    // `subarray` stops at the old end, so the same two lines serve for growing, where the rest is
    // zeros, and for shrinking.
    resized.set(bytes.subarray(0, size))
    bytes = resized
  }
  return {
    read(buffer, { at }) {
      // Reading past the end gives fewer bytes than asked for, and the count returned says so.
      const found = bytes.subarray(at, at + buffer.length)
      buffer.set(found)
      return found.length
    },
    write(buffer, { at }) {
      if (bytes.length < at + buffer.length) resize(at + buffer.length)
      bytes.set(buffer, at)
      return buffer.length
    },
    truncate: resize,
    getSize: () => bytes.length,
    flush() {},
    close() {},
  }
}

/** A folder of the private file system whose files outlive the pools that open them. */
function stubPrivateFiles() {
  const files = new Map<string, object>()
  const folder = {
    getDirectoryHandle: async () => folder,
    getFileHandle: async (name: string) => {
      const handle = memoryFile()
      // The handle is made once per file, not once per opening, so a later pool finds the bytes
      // that an earlier one wrote.
      files.set(name, { kind: 'file', createSyncAccessHandle: async () => handle })
      return files.get(name)
    },
    values: async function* () {
      yield* files.values()
    },
  }
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } })
}

/** A server whose connection breaks off after so many bytes. */
function stubServer(bytes: Uint8Array, breakAfter = bytes.length) {
  const ranges: (string | null)[] = []
  vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => {
    const range = new Headers(init.headers).get('Range')
    ranges.push(range)
    // "bytes=5000-" gives 5000. Without a Range header there is no match, and `Number(null)` gives
    // 0, the whole file.
    const rest = bytes.subarray(Number(/\d+/.exec(range ?? '')))
    const body = new ReadableStream({
      start: (controller) => controller.enqueue(rest.slice(0, breakAfter)),
      pull(controller) {
        // The break comes in `pull`, which runs once the first chunk has been taken. An error
        // raised in `start` would discard that chunk, and there would be nothing to resume from.
        if (breakAfter < rest.length) controller.error(new TypeError('network error'))
        else controller.close()
      },
    })
    return new Response(body, { status: range ? 206 : 200 })
  })
  return ranges
}

const startApp = async () => {
  const pool = await DictOpfsPool.open('/dictionary')
  adoptNextFile(pool)
  return pool
}

afterEach(() => vi.unstubAllGlobals())

test('a broken download goes on at the next start, and serves from the one after', async () => {
  const sqlite = await loadNodeSqlite()
  const [older, newer] = ['old', 'new'].map((word) =>
    smallDictionary(sqlite, [{ word, t: 'n. 一' }]),
  )
  stubPrivateFiles()
  stubServer(older!)
  await downloadForNextStart(await startApp(), older!.length)

  const second = await startApp()
  stubServer(newer!, 5000)
  await expect(downloadForNextStart(second, newer!.length)).rejects.toThrow('network error')

  const third = await startApp()
  const ranges = stubServer(newer!)
  await downloadForNextStart(third, newer!.length)
  expect(ranges).toEqual(['bytes=5000-'])
  // The new file is complete by now, but this start goes on serving the old one.
  expect(third.fileDataSize(STORED_FILE)).toBe(older!.length)

  const fourth = await startApp()
  // Asking for one byte more than the file should have shows that nothing follows its end.
  expect(fourth.readFileStart(STORED_FILE, newer!.length + 1)).toEqual(newer)
  expect(fourth.paths()).toHaveLength(1)
})

test('a download that was whole when the app ended serves without another request', async () => {
  const bytes = smallDictionary(await loadNodeSqlite(), [{ word: 'old', t: 'n. 一' }])
  stubPrivateFiles()
  const first = await startApp()
  // The failure falls between the last byte and the renaming. Only this pool is spied on, so the
  // next start renames normally.
  vi.spyOn(first, 'renameFile').mockImplementation(() => {
    throw new Error('the app ends here')
  })
  stubServer(bytes)
  await expect(downloadForNextStart(first, bytes.length)).rejects.toThrow('the app ends here')

  const ranges = stubServer(bytes)
  await downloadForNextStart(await startApp(), bytes.length)
  expect(ranges).toEqual([])
  expect((await startApp()).fileDataSize(STORED_FILE)).toBe(bytes.length)
})

test('an error page never replaces the stored dictionary', async () => {
  stubPrivateFiles()
  const page = new TextEncoder().encode('<title>Sign in to this network</title>'.repeat(9))
  stubServer(page)
  const pool = await startApp()
  // The expected size is the page's own length, so a check of the size alone would let it through;
  // the content has to give it away.
  await expect(downloadForNextStart(pool, page.length)).rejects.toThrow('not a whole database')
  expect(pool.paths()).toEqual([])
})
