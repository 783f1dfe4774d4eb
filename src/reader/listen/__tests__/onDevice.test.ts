/*
 * Covers speech made on the phone: downloading models, synthesizing with them, and the system
 * voice. A fake plugin and a stubbed `fetch` replace the platform, and the set `installed` is the
 * state they share, changed by downloads and deletions and read through `modelStatus`. It carries
 * over from test to test, so the first one removes its model at the end.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nativeBridge } from '../../../platform/nativeBridge'
import { sleep } from '../../../utils/async'
import { deleteLocalModel, downloadLocalModel } from '../onDevice/localModels'
import { isTolerableOov, synthesizeLocalSentence } from '../onDevice/localSynthesis'
import { getLocalTtsMode, updateLocalTtsSettings } from '../onDevice/localTtsSettings'
import { speakWithSystemVoice, stopSystemSpeech } from '../speech/systemSpeech'

/**
 * The hash has 64 characters, the length of a SHA-256 in hexadecimal.
 */
const FILE = { name: 'model.onnx', sha256: 'a'.repeat(64), sizeBytes: 10 }
/**
 * The "mini" file name climbs out of its folder, and "micro" is left out; the refusal tests need
 * both.
 */
const MODELS = { nano: { files: [FILE] }, mini: { files: [{ ...FILE, name: '../model.onnx' }] } }

const installed = new Set<string>()
const plugin = {
  init: vi.fn(async () => {}),
  checkText: async () => ({ oov: [] }),
  synthesize: vi.fn(async () => ({ path: '/clip.wav', durationMs: 1 })),
  modelStatus: async ({ model }) => ({ installed: installed.has(model), sizeBytes: 10 }),
  downloadModel: async ({ model }) => void installed.add(model),
  deleteModel: async ({ model }) => void installed.delete(model),
  // Progress listeners can be added and removed but never fire.
  addListener: async () => ({ remove: async () => {} }),
} satisfies typeof nativeBridge.localTts

beforeEach(() => {
  Object.assign(nativeBridge, { isNative: () => true, platform: () => 'android', localTts: plugin })
  // Every request gets the manifest, whatever its address.
  vi.stubGlobal('fetch', async () => Response.json({ models: MODELS }))
})
afterEach(() => void vi.unstubAllGlobals())

test('an installed model stands in for the chosen one and speaks each sentence once', async () => {
  await updateLocalTtsSettings({ model: 'micro', prefer: true })
  // Preferring a model is not enough: the mode stays off until some model is installed.
  expect(getLocalTtsMode()).toBe('off')
  await downloadLocalModel('nano')
  expect(getLocalTtsMode()).toBe('prefer')

  // Only the first synthesis fails. The sentence is asked for again afterwards, which shows that a
  // failure is not kept as its result.
  plugin.synthesize.mockRejectedValueOnce(new Error('busy'))
  await expect(synthesizeLocalSentence('Room 101')).rejects.toMatchObject({ code: 'SYNTH_FAILED' })
  // The two texts differ only in spacing and run together, so they must share one synthesis.
  await Promise.all([synthesizeLocalSentence('Room 101'), synthesizeLocalSentence('Room  101')])
  // "nano" is loaded although "micro" was chosen, and only once for all three requests.
  expect(plugin.init.mock.calls).toEqual([[{ model: 'nano' }]])
  // One call for the failure and one shared by the pair.
  expect(plugin.synthesize).toHaveBeenCalledTimes(2)
  expect(plugin.synthesize).lastCalledWith({ text: 'Room one hundred one', sid: 0, speed: 1 })

  await deleteLocalModel('nano')
  expect(getLocalTtsMode()).toBe('off')
})

test.each([
  ['whose file would leave its folder', 'mini'],
  ['that the manifest lacks', 'micro'],
] as const)('a model %s is not downloaded', async (_, model) => {
  await expect(downloadLocalModel(model)).rejects.toMatchObject({ code: 'SYNTH_FAILED' })
  expect(installed).not.toContain(model)
})

// The share alone does not decide: 3 of 9 passes, yet 1 of 3 is the same share and does not. 3 of
// 8 is above a third, and 4 of 40 fails although it is only a tenth.
test.each([
  [3, 9, true],
  [3, 8, false],
  [1, 3, false],
  [4, 40, false],
])('%i unknown words of %i are tolerable: %s', (unknown, words, expected) => {
  expect(isTolerableOov('word '.repeat(words), Array(unknown).fill('word'))).toBe(expected)
})

test("the phone's voice is asked again until it has English, and keeps silent after a stop", async () => {
  // Takes 150 ms, so that a short sentence passes for really spoken.
  const speak = vi.fn(() => sleep(150))
  const voices: string[] = []
  nativeBridge.textToSpeech = {
    getSupportedVoices: async () => ({ voices }),
    isLanguageSupported: async () => ({ supported: true }),
    speak,
    stop: async () => {},
    openInstall: async () => {},
  }
  // The language counts as supported, but the empty voice list decides. The failure is not
  // remembered, since a voice added to the same array is found later.
  expect(await speakWithSystemVoice('One.', 1)).toBe('failed')
  voices.push('English')
  const stopped = speakWithSystemVoice('Two.', 1)
  // Comes before the voice has been handed the text, so "Two." never reaches `speak`.
  stopSystemSpeech()
  expect(await stopped).toBe('stopped')
  expect(await speakWithSystemVoice('Three.', 1)).toBe('ended')
  expect(speak.mock.calls).toEqual([[expect.objectContaining({ text: 'Three.' })]])
  // From here `speak` returns at once. For 220 characters that is too quick to have been spoken,
  // so it counts as failed.
  speak.mockResolvedValue()
  expect(await speakWithSystemVoice('Not heard. '.repeat(20), 1)).toBe('failed')
})
