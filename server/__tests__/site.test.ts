import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { packFolder } from '../../scripts/packedFiles'
import { builtSite } from '../site'

test('files travel packed, while their size is told unpacked', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'site-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'dictionaries'))
  const dictionary = 'entry '.repeat(1000)
  writeFileSync(join(folder, 'dictionaries', 'dict.sqlite'), dictionary)
  await packFolder(folder)

  const site = builtSite(folder)
  const ask = (init: RequestInit) => site.request('/dictionaries/dict.sqlite', init)
  const packed = await ask({ headers: { 'Accept-Encoding': 'gzip, deflate' } })
  expect(packed.headers.get('Content-Encoding')).toBe('gzip')
  const bytes = new Uint8Array(await packed.arrayBuffer())
  expect(bytes.length).toBeLessThan(dictionary.length / 2)
  expect(gunzipSync(bytes).toString()).toBe(dictionary)
  expect(await (await ask({})).text()).toBe(dictionary)

  const size = await ask({ method: 'HEAD', headers: { 'Accept-Encoding': 'gzip, deflate' } })
  expect(size.headers.get('Content-Length')).toBe(String(dictionary.length))
})
