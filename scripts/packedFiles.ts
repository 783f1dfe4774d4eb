import { readdirSync } from 'node:fs'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Plugin } from 'vite'

const PACKABLE = /\.(css|html|js|json|sqlite|svg|txt|wasm|webmanifest)$/

/** Browsers take this format also from a plain HTTP address on the local network. */
const PACKED = '.gz'

/** Puts a packed copy beside each file of the built site that shrinks; the server sends those. */
export function packedFiles(): Plugin {
  return {
    name: 'vantrel-packed-files',
    apply: 'build',
    writeBundle: {
      order: 'post',
      sequential: true,
      handler: ({ dir = 'dist' }) => packFolder(dir),
    },
  }
}

/** Packs what has no packed copy yet. */
export async function packFolder(folder: string): Promise<void> {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  const packed = new Set(names)
  const unpacked = names.filter((name) => PACKABLE.test(name) && !packed.has(name + PACKED))
  await Promise.all(
    unpacked.map(async (name) => {
      const file = join(folder, name)
      // Renamed when whole: half a copy from a build that was stopped would be kept for good.
      const draft = join(dirname(file), `.${basename(file)}.${process.pid}`)
      await writeFile(draft, await promisify(gzip)(await readFile(file), { level: 9 }))
      await rename(draft, file + PACKED)
    }),
  )
}
