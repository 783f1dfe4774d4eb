/*
 * Tests how the mobi engine is loaded: directly as a module, or from fetched source turned into a
 * blob. Spies on moduleLoader.load and fetch make either way fail, and a small built book proves
 * that a loaded engine works.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { buildMobi } from '../../../tests/fixtures/mobi'
import {
  absolutizeModuleSpecifiers,
  importMobiEngineFromBlob,
  loadMobiEngine,
  moduleLoader,
} from '../mobiEngine'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const book = buildMobi({ title: 'Found', chapters: ['<p>Text</p>'] })

test('ends when the server stays silent', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  const silence = new Promise<never>(() => {})
  vi.spyOn(moduleLoader, 'load').mockReturnValue(silence)
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response())
  // The expectation is attached before the timers run, so the rejection finds a handler and isn't
  // reported as unhandled.
  const ended = expect(loadMobiEngine()).rejects.toThrow('mobi engine import timed out')
  await vi.runAllTimersAsync()
  await ended
})

test('tries again after a failure, and shares one load that succeeds', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // Only the first call is refused; after it the spy passes calls on to the real loader.
  const load = vi.spyOn(moduleLoader, 'load').mockRejectedValueOnce(new TypeError('refused'))
  vi.spyOn(window, 'fetch').mockResolvedValueOnce(new Response('', { status: 404 }))
  await expect(loadMobiEngine()).rejects.toThrow('mobi engine fetch failed: 404')

  const [engine, same] = await Promise.all([loadMobiEngine(), loadMobiEngine()])
  expect(same).toBe(engine)
  // One call failed, and the two parallel ones shared the second.
  expect(load).toHaveBeenCalledTimes(2)
  expect(await engine.extractMobiText!(book)).toEqual({ text: 'Text', sectionCount: 1 })
})

test('loads a rewritten copy where the file itself is refused', async () => {
  // Covers a named, a bare and a dynamic import, since a module from a blob URL can't resolve
  // relative paths.
  const built = `import { readMobiHead } from "./mobi/appReading.js"; import './mobi/records/pdb.js'
    export const later = () => import( '../src/mobi/records/palmDoc.js' ); export { readMobiHead }`
  vi.spyOn(window, 'fetch').mockResolvedValueOnce(new Response(built))
  const engine = await importMobiEngineFromBlob()
  expect(await engine.readMobiHead!(book)).toMatchObject({ title: 'Found' })
  const { later } = engine as { later?: () => Promise<object> }
  // A dynamic import is resolved only when it runs, so it has to be called.
  expect(await later!()).toHaveProperty('decompressPalmDOC')
})

test('leaves references alone that are not relative', () => {
  const source = 'import x from "https://example.org/x.js"; import "y"; import("/z.js")'
  expect(absolutizeModuleSpecifiers(source)).toBe(source)
})
