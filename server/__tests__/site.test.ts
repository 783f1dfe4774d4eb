/*
 * Checks how the built site is served, using small sites written to temporary folders and requests
 * made without a port. The first test packs its folder and compares what travels with what is
 * unpacked; the second leaves the files plain and follows the caching headers through repeated
 * requests.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { packFolder } from '../../scripts/packedFiles'
import { builtSite } from '../site'

/** Writes the files of a site, by their paths, into a folder of its own. */
function siteOf(files: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'site-'))
  // Registered before anything is written, so the folder is removed even when a write fails.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
  return folder
}

test('files travel packed, while their size is told unpacked', async () => {
  // Six characters a thousand times make 6000 bytes, so repetitive that gzip gets them well below
  // half.
  const dictionary = 'entry '.repeat(1000)
  const folder = siteOf({ 'dictionaries/dict.sqlite': dictionary })
  await packFolder(folder)

  const site = builtSite(folder)
  const ask = (init: RequestInit) => site.request('/dictionaries/dict.sqlite', init)
  const packed = await ask({ headers: { 'Accept-Encoding': 'gzip, deflate' } })
  expect(packed.headers.get('Content-Encoding')).toBe('gzip')
  const bytes = new Uint8Array(await packed.arrayBuffer())
  expect(bytes.length).toBeLessThan(dictionary.length / 2)
  expect(gunzipSync(bytes).toString()).toBe(dictionary)
  // A client that does not name gzip gets the plain text, although the folder was packed.
  expect(await (await ask({})).text()).toBe(dictionary)

  const size = await ask({ method: 'HEAD', headers: { 'Accept-Encoding': 'gzip, deflate' } })
  // Even when gzip is accepted, HEAD tells the 6000 bytes of the unpacked file.
  expect(size.headers.get('Content-Length')).toBe(String(dictionary.length))
})

test('a browser asks for unnamed versions each time, and gets only those that are new', async () => {
  const folder = siteOf({
    'index.html': 'old',
    'assets/app-1a2b.js': '0',
    'fonts/lora.woff2': 'font',
  })
  const site = builtSite(folder)
  // A route answered by code and not from a file, to show below that it gets neither a caching
  // rule nor a tag.
  site.get('/version.json', (c) => c.json({}))
  const ask = async (path: string, known?: string | null) => {
    const answer = await site.request(path, { headers: known ? { 'If-None-Match': known } : {} })
    const { status, headers } = answer
    const text = await answer.text()
    return { status, text, rule: headers.get('Cache-Control'), tag: headers.get('ETag') }
  }

  const page = await ask('/')
  expect(page).toMatchObject({ status: 200, text: 'old', rule: 'no-cache' })
  // The 304 repeats the rule and the tag of the full answer, without its text.
  expect(await ask('/', page.tag)).toEqual({ ...page, status: 304, text: '' })
  const part = await site.request('/', { headers: { Range: 'bytes=0-1' } })
  expect([part.status, part.headers.get('ETag')]).toEqual([206, page.tag])
  // The site object stays the same, so the change has to be noticed when the request comes.
  writeFileSync(join(folder, 'index.html'), 'newer')
  expect(await ask('/', page.tag)).toMatchObject({ status: 200, text: 'newer' })

  // A year in seconds: this name carries a hash, so other content would come under another name.
  expect((await ask('/assets/app-1a2b.js')).rule).toBe('public, max-age=31536000, immutable')
  const font = await ask('/fonts/lora.woff2')
  expect(await ask('/fonts/lora.woff2', font.tag)).toMatchObject({ status: 304, rule: font.rule })
  expect(await ask('/version.json')).toMatchObject({ status: 200, rule: null, tag: null })
  // With the rule for assets, a browser could keep this 404 for a year.
  expect(await ask('/assets/gone.js')).toMatchObject({ status: 404, rule: null })
})
