/*
 * Takes dictionaries through import, storage, loading, lookup and display in a real browser. The
 * store keeps files in the origin's private file system and its records in the database, while the
 * client holds the one loaded dictionary. Both outlive a single test, so each test ends by
 * removing the records and unloading.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { pngImage } from '../../../../tests/fixtures/image'
import { buildMdd, buildMdx } from '../../../../tests/fixtures/mdict'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { db } from '../../../db/database'
import { DictHtmlView } from '../DictHtmlView'
import { bootstrapMdict, resetMdictBootstrap } from '../mdictBootstrap'
import { getMdictInfo, isMdictLoaded, loadMdict, lookupMdict, unloadMdict } from '../mdictClient'
import {
  attachMdictMdd,
  importMdictDict,
  listMdictDicts,
  removeMdictDict,
  setMdictEnabled,
} from '../mdictStore'

const mdxOf = (html: string) => new File([buildMdx([['apple', html]])], 'Orchard.MDX')
/**
 * The stylesheet's comment tries to close the style element: if its text went in unescaped, a
 * paragraph with the id "escaped" would appear in the page.
 */
const mdd = new File(
  [
    buildMdd([
      [
        '\\style.css',
        'p { color: rgb(1, 2, 3); background: url(img/a.png) } /* </style><p id="escaped"> */',
      ],
      ['\\img\\a.png', pngImage(20, 300)],
    ]),
  ],
  'Orchard.mdd',
)
const damaged = new File(['not a dictionary'], 'Orchard.mdx')
const apple = async () => (await lookupMdict('apple'))?.html

/**
 * Throws when the folder doesn't exist yet, so call it only after an import. The names are sorted
 * because the directory promises no order.
 */
async function storedFiles(): Promise<string[]> {
  const root = await navigator.storage.getDirectory()
  const names: string[] = []
  for await (const name of (await root.getDirectoryHandle('nuvik-mdict')).keys()) names.push(name)
  return names.sort()
}

/**
 * Imitates a page reload: the loaded dictionary and the bootstrap's state are dropped, so whatever
 * answers afterwards came from storage.
 */
async function restart(): Promise<void> {
  unloadMdict()
  resetMdictBootstrap()
  await bootstrapMdict()
}

// Mocks go first, so that the removals reach the real database.
afterEach(async () => {
  vi.restoreAllMocks()
  for (const { id } of await listMdictDicts()) await removeMdictDict(id)
  unloadMdict()
})

test('an import survives a restart, and only a successful one replaces it', async () => {
  const first = await importMdictDict(mdxOf('first'), null, loadMdict)
  await attachMdictMdd(first, mdd, loadMdict)
  await expect(importMdictDict(damaged, null, loadMdict)).rejects.toThrow('不是 MDict 词典')
  await expect(importMdictDict(mdxOf('second'), damaged, loadMdict)).rejects.toThrow()
  expect(await apple()).toBe('first')

  // Fails the import at its database write; the files listed next must be those of the first
  // dictionary alone.
  vi.spyOn(db.settings, 'put').mockRejectedValueOnce(new Error('full'))
  await expect(importMdictDict(mdxOf('second'), null, loadMdict)).rejects.toThrow('full')
  expect(await storedFiles()).toEqual([`${first.id}.mdd`, `${first.id}.mdx`])
  await restart()
  expect([await apple(), getMdictInfo()?.hasResources]).toEqual(['first', true])

  const third = await importMdictDict(mdxOf('third'), null, loadMdict)
  expect(await listMdictDicts()).toMatchObject([{ id: third.id, name: 'Orchard' }])
  // The first dictionary's `.mdd` is gone as well, not carried over to its successor.
  expect(await storedFiles()).toEqual([`${third.id}.mdx`])
})

test('a dictionary that is switched off is not loaded, and comes back with its files', async () => {
  const { id } = await importMdictDict(mdxOf('first'), null, loadMdict)
  await setMdictEnabled(id, false)
  await restart()
  expect([isMdictLoaded(), (await listMdictDicts()).length]).toEqual([false, 1])
  await setMdictEnabled(id, true)
  await restart()
  expect([isMdictLoaded(), await apple()]).toEqual([true, 'first'])
})

test.each([
  ['by the page', true],
  ['by a worker, where pages can only read files', false],
])('a new resource file replaces the former one on disk, written %s', async (_, pagesWrite) => {
  // Deleting the method imitates a browser whose pages can't write. It must be put back, or the
  // tests after this one would run without it too.
  const { createWritable } = FileSystemFileHandle.prototype
  if (!pagesWrite) Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable')
  onTestFinished(() => void Object.assign(FileSystemFileHandle.prototype, { createWritable }))
  const record = await importMdictDict(mdxOf('first'), mdd, loadMdict)
  await restart()
  await attachMdictMdd(record, new File([buildMdd([['\\b.css', 'b']])], 'b.mdd'), loadMdict)
  expect([await apple(), getMdictInfo()?.resources]).toEqual(['first', ['\\b.css']])
})

test('unloading ends the requests that still wait', async () => {
  await loadMdict(mdxOf('first'))
  // Not awaited, so the request is still open when the dictionary is unloaded.
  const waiting = apple()
  unloadMdict()
  await expect(waiting).rejects.toThrow()
  expect(await apple()).toBeUndefined()
})

test('an entry shows with its style and pictures, and can neither run nor leave', async () => {
  const html = `<link rel="stylesheet" href="Style.CSS"><meta http-equiv="refresh" content="0;url=/">
    <script>parent.document.title = 'ran'</script><p><a href="entry://pear">pear</a></p>
    <svg><a xlink:href="/"><text>home</text></a></svg>
    <img src=img/a.png onload="parent.document.title = 'ran'">`
  const info = await loadMdict(mdxOf(html), mdd)
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  // "apples" has no entry here, so the lookup falls through to "Apple", which matches in lower
  // case.
  root.render(<DictHtmlView word="apples" selectedForm="Apple" info={info} />)

  // Only reached once the picture has loaded and the frame has been measured again.
  await waitFor(() => expect(host.querySelector('iframe')?.offsetHeight).toBeGreaterThan(300))
  const page = host.querySelector('iframe')!.contentDocument!
  const { color, backgroundImage } = getComputedStyle(page.querySelector('p')!)
  const picture = page.querySelector('img')!.src
  // The stylesheet and the image name the same file and must share one object URL.
  expect([color, backgroundImage]).toEqual(['rgb(1, 2, 3)', `url("${picture}")`])
  // `[*|href]` matches in any namespace, and so covers `xlink:href` in the drawing.
  expect(page.querySelector('script, #escaped, [*|href], [http-equiv="refresh"]')).toBeNull()
  expect(document.title).not.toBe('ran')

  root.render(<DictHtmlView word="pear" selectedForm="pears" info={info} />)
  await waitFor(() => expect(host.textContent).toBe('该词典未收录这个词'))
  // Changing the word released the former entry, so its object URL no longer resolves.
  await expect(fetch(picture)).rejects.toThrow()
  root.unmount()
})
