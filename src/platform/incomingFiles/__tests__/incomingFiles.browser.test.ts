/*
 * Sends files through the real bus, by way of `dispatchIncomingFile` and of the bridge, and checks
 * which channel receives them and under what name. Listeners for the three kinds write into one
 * list, so a file that lands in the wrong channel or arrives twice fails the comparison. The
 * channels keep their waiting file in module state, so it has to be emptied after each test.
 */
import { strToU8, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { dispatchIncomingFile } from '../dispatchFile'
import {
  clearPendingBackup,
  clearPendingBook,
  clearPendingCardPack,
  onBackupFile,
  onBookFile,
  onCardPackFile,
} from '../fileBus'
import { handleFileIntent, installFileIntentBridge } from '../fileIntentBridge'

/**
 * Each entry holds a single byte, since only the entry names decide the kind.
 */
const archive = (...names: string[]) =>
  zipSync(Object.fromEntries(names.map((name) => [name, strToU8('x')])))
const base64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))

let delivered: string[]
let removers: (() => void)[]
const alerts = vi.spyOn(window, 'alert').mockImplementation(() => {})
beforeEach(() => {
  alerts.mockClear()
  delivered = []
  removers = [
    onCardPackFile((file, name) => delivered.push(`cards ${name} ${file.type}`)),
    onBackupFile((file, name) => delivered.push(`backup ${name} ${file.size}`)),
    onBookFile((_, name) => delivered.push(`book ${name}`)),
  ]
})
afterEach(() => {
  for (const remove of removers) remove()
  // Otherwise the listeners of the next test would be handed this test's file as soon as they
  // subscribe.
  clearPendingCardPack()
  clearPendingBackup()
  clearPendingBook()
})

const ZIP = 'application/octet-stream'
// In the last row `manifest.json` outranks `mimetype`, and 222 is the archive's size: local
// headers with names (38 + 43), directory records (54 + 59), 22 for the end record and 3 deflated
// bytes for each entry. The card rows end in a space because the `File` built here has no type.
test.each([
  { name: 'Walden.EPUB', type: ZIP, holds: ['mimetype'], to: 'book Walden.EPUB' },
  { name: 'Walden.EPUB', type: 'application/epub+zip', holds: [], to: 'book Walden.EPUB' },
  { name: 'notes.TXT', type: '', holds: [], to: 'book notes.TXT' },
  { name: undefined, type: 'application/PDF', holds: [], to: 'book unknown.pdf' },
  { name: 'Mr. Fox', type: 'text/plain', holds: [], to: 'book Mr. Fox.txt' },
  { name: 'Walden', type: ZIP, holds: ['mimetype'], to: 'book Walden.epub' },
  { name: undefined, type: ZIP, holds: ['collection.anki21'], to: 'cards unknown.apkg ' },
  { name: 'new', type: ZIP, holds: ['collection.anki21b'], to: 'cards new ' },
  { name: 'a.zip', type: ZIP, holds: ['mimetype', 'manifest.json'], to: 'backup a.zip 222' },
])('$name of type "$type" with $holds', async ({ name, type, holds, to }) => {
  await dispatchIncomingFile(new File([archive(...holds)], 'any'), name, type)
  expect(delivered).toEqual([to])
  expect(alerts).not.toHaveBeenCalled()
})

test('an archive of something else is refused aloud, a picture in silence', async () => {
  await dispatchIncomingFile(new File([archive('letter.txt')], 'a.zip'), 'a.zip', 'application/zip')
  expect(alerts).toHaveBeenCalledExactlyOnceWith('无法识别的文件格式')
  // Neither name nor type points to an archive, so this ends in a console warning and the alert
  // count stays at 1.
  await dispatchIncomingFile(new File(['x'], 'a.png'), 'a.png', 'image/png')
  expect([delivered, alerts.mock.calls.length]).toEqual([[], 1])
})

test('a card pack is known by its name, and waits for a screen that opens later', async () => {
  await handleFileIntent({ base64Data: btoa('PK'), fileName: 'a.apkg', mimeType: 'text/plain' })
  expect(delivered).toEqual(['cards a.apkg application/x-apkg'])
  const late = vi.fn()
  // The pending file is handed over during the subscription itself, before the returned remover
  // runs.
  onCardPackFile(late)()
  expect(late).toHaveBeenCalledOnce()
  clearPendingCardPack()
  onCardPackFile(late)()
  expect(late).toHaveBeenCalledOnce()
})

test('a large file arrives in chunks, whole or not at all', async () => {
  const uninstall = installFileIntentBridge()
  const send = (...chunks: string[]) => {
    for (const chunk of chunks) window.__nuvik_pushChunk?.(chunk)
    window.__nuvik_finishFile?.('all.nuvik', '')
  }
  // `%%%` is not base64 and spoils the whole transfer, so the good chunk after it is dropped too.
  send(btoa('one'), '%%%', btoa('three'))
  expect(delivered).toEqual([])
  expect(alerts).toHaveBeenCalledExactlyOnceWith('打开文件失败: 文件传输不完整，请重试')
  // Finishing cleared the damaged transfer, so this one starts fresh: 3 + 3 + 5 = 11 bytes.
  send(btoa('one'), btoa('two'), btoa('three'))
  await waitFor(() => expect(delivered).toEqual(['backup all.nuvik 11']))
  uninstall()
})

test('a file that started the app and one that is opened later', async () => {
  const uninstall = installFileIntentBridge()
  // Set before the first poll, which comes 500 ms after installation.
  window.__nuvik_file_intent = { base64Data: btoa('x'), fileName: 'start.txt' }
  await waitFor(() => expect(delivered).toEqual(['book start.txt']))
  const detail = { base64Data: base64(archive('manifest.json')), mimeType: 'application/zip' }
  window.dispatchEvent(new CustomEvent('nuvik-file-open', { detail }))
  await waitFor(() => expect(delivered[1]).toMatch(/^backup unknown.nuvik/))
  uninstall()
})
