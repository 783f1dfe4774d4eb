/*
 * Builds books whose contents pose as something else and checks what the browser is given for
 * them. The first test follows a picture from the chapter to the data behind its URL; the second
 * clicks links and reads the addresses left on embedded elements.
 */
import { expect, test } from 'vitest'
import { buildEpub, epubEntries } from '../../../../tests/fixtures/epub'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { openInFrame } from '../../../../tests/fixtures/readerFrame'

const PAGE = '<html xmlns="http://www.w3.org/1999/xhtml"><script>alert(1)</script></html>'
const resources = [new TextEncoder().encode(PAGE)]

function epubWithPicture(type: string): Uint8Array<ArrayBuffer> {
  const source = { chapters: [{ body: '<img src="../a.png"/>' }], files: { 'a.png': PAGE } }
  // The package is generated once to get its manifest, then handed back with the first `image/png`
  // replaced, so only the declared type differs.
  const manifest = epubEntries(source)['OEBPS/package.opf'] as string
  return buildEpub(source, { 'OEBPS/package.opf': manifest.replace('image/png', type) })
}

test.each([
  ['EPUB, as a drawing', epubWithPicture('image/svg+xml')],
  ['EPUB, without a type', epubWithPicture('')],
  ['EPUB, with two types', epubWithPicture('image/png,text/html')],
  ['MOBI', buildMobi({ chapters: ['<img picture="1"/>'], resources })],
  ['KF8', buildMobi({ chapters: ['<img src="kindle:embed:0001"/>'], resources }, 'kf8')],
])('a page passed off as a picture runs nothing at its own URL: %s', async (_, book) => {
  const { doc } = (await openInFrame(new Blob([book]))).chapter()
  const served = await (await fetch(doc.querySelector('img')!.src)).blob()
  const hasScript = (await served.text()).includes('alert')
  // Either condition will do: a drawing may keep its type once the script is gone, but data that
  // still holds the script must have a type that browsers do not show as a page.
  expect(!hasScript || served.type === 'application/octet-stream').toBe(true)
})

test('no link or frame of a chapter loads another page', async () => {
  const app = `${location.origin}/`
  // The first link gets its address only from an animation, and the second sits in a shadow tree.
  // The names on the last elements would hide the document's own members, such as `body`.
  const chapter = `<svg><a><set attributeName="href" to="${app}"/><text y="20">Animated</text></a></svg>
    <div><template shadowrootmode="closed"><a href="${app}">Hidden</a></template></div>
    <iframe src="${app}"></iframe><base href="${app}"><object data="/"></object>
    <img name="addEventListener"><img name="a" id="querySelectorAll"><object id="body"></object>`
  const { doc } = (await openInFrame(new Blob([buildMobi({ chapters: [chapter] })]))).chapter()
  const links = [doc.querySelector('text')!, doc.querySelector('div')!.shadowRoot!.firstChild!]
  const click = { bubbles: true, cancelable: true, composed: true }
  // `dispatchEvent` returns false when a listener has cancelled the event; `composed` lets the
  // click leave the shadow tree.
  expect(links.map((link) => link.dispatchEvent(new MouseEvent('click', click)))).toEqual([
    false,
    false,
  ])
  expect(doc.querySelector('iframe')!.getAttribute('src')).toBeNull()
  // `data` gives the resolved address, so "/" would equal `app` if the chapter's base were still
  // in force.
  expect(doc.querySelector('object')!.data).not.toBe(app)
})
