/*
 * Loads samples of book content in real browser frames to check that the result of harmlessMarkup
 * runs no code and keeps its structure. Code in a sample reports itself by a flag on the test
 * window, which has to be cleared between loads. Samples go through parse and harmlessMarkup; the
 * result is then loaded by show, parsed again or searched as text.
 */
import { expect, onTestFinished, test } from 'vitest'
import { harmlessMarkup, textBlob } from '../harmlessDocument'

const HTML = 'text/html'
const XHTML = 'application/xhtml+xml'
const SVG = 'image/svg+xml'
/**
 * Seen from the frame that show adds, parent is the test window. A sample that runs in a frame
 * inside that one puts another parent in front.
 */
const RUN = 'parent.ranInBook=true'

/**
 * Replaces the whole page by one with a script, so the sample itself holds no code, only the
 * instruction that names this sheet.
 */
const transforming = `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:template match="/"><html xmlns="http://www.w3.org/1999/xhtml"><body><script>${RUN}</script></body></html></xsl:template></xsl:stylesheet>`

const xhtml = (body: string, prolog = '') =>
  `${prolog}<html xmlns="http://www.w3.org/1999/xhtml"><head><title>t</title></head><body>${body}</body></html>`

test.each([
  ['script', HTML, `<p>a</p><script>${RUN}</script><p>b</p>`],
  ['script of a URL', XHTML, xhtml(`<script src="data:text/javascript,${RUN}"></script>`)],
  ['event attribute', HTML, `<img src="data:," onerror="${RUN}">`],
  [
    'picture that hides the type of its document',
    HTML,
    `<img name="contentType"><noscript><!--</noscript><img src=data:, onerror=${RUN}>--></noscript>`,
  ],
  ['script URL in a frame', HTML, `<iframe src=" java&#10;script:parent.${RUN}"></iframe>`],
  ['document in an attribute', HTML, `<iframe srcdoc="<script>parent.${RUN}</script>"></iframe>`],
  [
    'end tag hidden in an attribute',
    HTML,
    `<noscript><p title="</noscript><img src=data:, onerror=${RUN}>"></p></noscript>`,
  ],
  [
    'template that becomes a shadow tree',
    HTML,
    `<div><template shadowrootmode="open"><img src="data:," onerror="${RUN}"></template></div>`,
  ],
  [
    'drawing',
    SVG,
    `<svg xmlns="http://www.w3.org/2000/svg" onload="${RUN}"><script>${RUN}</script></svg>`,
  ],
  [
    'transforming style sheet',
    XHTML,
    xhtml(
      'x',
      `<?xml-stylesheet type="text/xsl" href="${URL.createObjectURL(new Blob([transforming], { type: 'text/xsl' }))}"?>`,
    ),
  ],
])('a book cannot run code: %s', async (_, type, source) => {
  const hasRun = () => 'ranInBook' in window
  onTestFinished(() => void Reflect.deleteProperty(window, 'ranInBook'))
  await show(source, type)
  // Proves that the sample works in this browser; otherwise the later check would also pass for
  // one that never ran.
  await expect.poll(hasRun).toBe(true)
  // Goes before the flag is cleared, so that code still running in the frame cannot set it again.
  document.querySelector('iframe')!.remove()
  Reflect.deleteProperty(window, 'ranInBook')
  const doc = parse(source, type)
  // Counted first, because harmlessMarkup changes the tree it is given. The content of a noscript
  // is left out, as it is taken away. The first sample has html, head, body, two p and a script: 6
  // before and after.
  const elements = doc.querySelectorAll(':not(noscript *)').length
  const markup = harmlessMarkup(doc)
  await show(markup, type)
  expect(hasRun()).toBe(false)
  expect(parse(markup, type).querySelectorAll('*').length).toBe(elements)
})

test.each(['attributes', 'localName', 'removeAttributeNode'])(
  'a form with inputs named %s loses its code like any other',
  (name) => {
    const source = `<form onclick="${RUN}"><input name="${name}"><input name="${name}"></form>`
    expect(harmlessMarkup(parse(source, HTML))).not.toContain(RUN)
  },
)

test('a drawing written into its URL is a picture, not a page in a frame or a part of this one', () => {
  const url = 'data:image/svg+xml,%3Csvg/%3E'
  const source = `<img src="${url}"><svg><use xlink:href="${url}#a"/></svg><iframe src="${url}">`
  const shown = parse(harmlessMarkup(parse(source, HTML)), HTML)
  expect(shown.querySelector('img')?.getAttribute('src')).toBe(url)
  expect(shown.querySelector('use')?.attributes).toHaveLength(0)
  expect(shown.querySelector('iframe')?.getAttribute('src')).toBeNull()
})

test('a book cannot hide code that only comes out when its markup is read again', async () => {
  // At first the picture is mere text of the style element. Written out and read again, the nested
  // form is lost, the style becomes part of the formula, where its content counts as markup, and
  // the picture becomes an element.
  const source = `<form><math><mtext></form><form><mglyph><style></math><img src=data:, onerror=${RUN}>`
  const doc = parse(source, HTML)
  expect(doc.querySelector('img')).toBeNull()
  expect(parse(doc.documentElement.outerHTML, HTML).querySelector('[onerror]')).not.toBeNull()
  expect(parse(harmlessMarkup(doc), HTML).querySelector('[onerror]')).toBeNull()
})

test.each([
  [HTML, '<!DOCTYPE html><html><head><meta charset="windows-1252">'],
  [
    XHTML,
    '<?xml version="1.0" encoding="windows-1252"?><!DOCTYPE html><html xmlns="http://www.w3.org/1999/xhtml"><head>',
  ],
])('what does not run stays as it was, letter by letter, in %s', async (type, start) => {
  // Of the two line feeds in the pre, the HTML parser drops one; the other survives the second
  // reading only because harmlessMarkup adds one back.
  const source = `${start}<style>p > b { color: red }</style></head><body>
    <a href="https://example.org/?a=1&amp;b=2" title="JavaScript: an introduction">é</a>
    <img src="data:image/gif;base64,R0lGODlhAQABAAAAACw="/><pre>\n\n two</pre></body></html>`
  const shown = await show(harmlessMarkup(parse(source, type)), type)
  expect(shown.documentElement.outerHTML).toBe(parse(source, type).documentElement.outerHTML)
  expect(shown.compatMode).toBe('CSS1Compat')
})

function parse(source: string, type: string): Document {
  return new DOMParser().parseFromString(source, type as DOMParserSupportedType)
}

/** Loads markup the way the reader does: from an object URL, in a frame that allows scripts. */
async function show(markup: string, type: string): Promise<Document> {
  const frame = document.createElement('iframe')
  frame.sandbox.value = 'allow-same-origin allow-scripts'
  frame.src = URL.createObjectURL(textBlob(markup, type))
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  onTestFinished(() => frame.remove())
  await loaded
  // Code can also start after the load event; without this pause a check that nothing ran could
  // come too early.
  await new Promise((resolve) => setTimeout(resolve, 50))
  return frame.contentDocument!
}
