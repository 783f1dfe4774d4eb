/*
 * Renders CardRenderer in a real browser and checks the markup, computed styles, sounds and taps
 * of the card inside its shadow root. The tests share one host element, the media database and the
 * audio and image caches, so these stores are emptied and a new React root is made before each
 * test. Playback is replaced by a list of source URLs, and `fetch` by a promise that never
 * settles. Sounds therefore come only from what a test stores itself.
 */
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { wavTone } from '../../../../tests/fixtures/sound'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import '../../../ui/styles/index.css'
import { wordCardSides } from '../../../db/cards/wordCards'
import { db, storeMedia } from '../../../db/database'
import { setTheme } from '../../../platform/theme/themeStore'
import { playSoundFile } from '../../media/cardAudio'
import { cardAudioCache, preloadCardAudio, preloadImageCache } from '../../media/cardMedia'
import { CardRenderer } from '../CardRenderer'

type Face = Parameters<typeof CardRenderer>[0]

const host = document.body.appendChild(document.createElement('div'))
let root: Root
/**
 * Selectors run from the document do not enter a shadow root, so the card has to be read through
 * this one.
 */
const cardPage = () => host.querySelector('.card-face-body > div')!.shadowRoot!
const face = () => cardPage().querySelector<HTMLElement>('.anki-card')!
/**
 * `flushSync` commits the render before it returns, so the next line of a test can read the new
 * DOM.
 */
const show = (props: Face) => flushSync(() => root.render(<CardRenderer {...props} />))
const markupOf = (html: string, props: Partial<Face> = {}) => {
  show({ html, ...props })
  return face().innerHTML
}
const played: string[] = []
const store = (name: string) => storeMedia(name, wavTone(), 'audio/wav')

beforeEach(async () => {
  played.length = 0
  // Sounds that are not stored stay on their way.
  vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  // Records the URL instead of making a sound. Tests compare the entries with the values of
  // `cardAudioCache`, which are URLs too, not filenames.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (
    this: HTMLMediaElement,
  ) {
    played.push(this.src)
  })
  // The caches are module state and outlive a test; a sound left in them would no longer count as
  // missing in the next one.
  cardAudioCache.clear()
  preloadImageCache.clear()
  await db.media.clear()
  root = createRoot(host)
})
// Frees the host, which stays in the document, for the root of the next test.
afterEach(() => root.unmount())

test.each([
  ['keeps the words of the card', 'once = 一次<br>only = just', 'once = 一次<br>only = just'],
  ['merges line breaks', '<br/>a<br><br />\n<br>b<BR>', 'a<br>b'],
  [
    'drops what is for a page',
    '<head><title>t</title></head><header>a</header><hr>b',
    '<header>a</header>b',
  ],
  [
    'drops URLs from the text',
    'see https://x.example/a <b title="https://x.example">b</b>',
    'see  <b title="https://x.example">b</b>',
  ],
  [
    'hides a picture that is not there',
    '<img src="a.png">',
    expect.stringContaining('src="data:image/gif'),
  ],
  [
    'finds a picture in the text of an attribute',
    `<b title="<img src='a.png'>">a</b>`,
    expect.stringMatching(/^<b title="[^"]*'data:image\/gif[^"]*'[^"]*">a<\/b>$/),
  ],
  [
    'keeps the ids that templates style',
    '<p id="title">a</p><p id="translate">b</p>',
    '<p id="title">a</p><p id="translate">b</p>',
  ],
])('%s', (_, html, expected) => {
  // `toEqual` accepts both the plain strings and the asymmetric matchers of the table. A URL is
  // cut without the spaces around it, hence the two spaces in `see  <b`.
  expect(markupOf(html)).toEqual(expected)
})

test('nothing in a card can run', async () => {
  const ran = vi.fn()
  vi.stubGlobal('ran', ran)
  show({
    html: `<script>ran()</script><img src="x" onerror="ran()"><svg/onload=ran()></svg>
      <svg><animate onbegin="ran()" attributeName="x" dur="1s"></svg><img src=x onerror=ran()>
      <iframe srcdoc="<script>parent.ran()</script>"></iframe><object data="javascript:ran()"></object>
      <a href="java&#9;script:ran()">a</a><form action="javascript:ran()"><button>b</button></form>
      [sound:"><img src=x onerror=ran()>]<img src="%22%3E%3Cimg src=x onerror=ran()%3E">
      <style></style><img src=x onerror=ran()></style><base href="//x"><meta http-equiv="refresh">`,
  })
  // Clicks reach what needs a user: the script link with an encoded tab in its scheme, and the
  // form's action.
  for (const element of face().querySelectorAll<HTMLElement>('a, button')) element.click()
  // Load, error and animation events fire later than the render, so they get time to call `ran`
  // before the check.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(ran).not.toHaveBeenCalled()
  // Names everything that may remain, so a newly admitted element fails the test too. The `span`
  // is the play button made from the `[sound:…]` mark.
  const elements = Array.from(face().querySelectorAll('*'), ({ localName }) => localName)
  expect(new Set(elements)).toEqual(new Set(['img', 'svg', 'a', 'button', 'span']))
})

test('styles of a card stay on the card', () => {
  const app = document.body.appendChild(document.createElement('button'))
  // The button carries class names that the template styles, so a rule that leaked out of the card
  // would change it.
  app.className = 'card anki-card'
  const readAppStyles = () => {
    const style = getComputedStyle(app)
    // Going through a computed style does not yield custom properties, so `--text`, which the
    // template tries to register anew, is read by name.
    return [...style, '--text'].map((name) => `${name}: ${style.getPropertyValue(name)}`)
  }
  const before = readAppStyles()
  const faces = document.fonts.size
  const css = `
    <style>html, body { color: rgb(1, 2, 3) } .card { font-size: 30px; font-family: serif }</style>
    button, i::after { display: none } html body .card-body { color: rgb(4, 5, 6) }
    :root { --own: rgb(7, 8, 9) } u { color: var(--own) }
    :host, :h\\6fst-context(body) b { opacity: 0 } @media all { :host-context(body) b { opacity: 0 } }
    body:has(.anki-card) b { opacity: 0 }
    @font-face { font-family: Literata; src: local(Arial) }
    q { position: fixed; inset: 0 }
    @property --text { syntax: "*"; inherits: false }
    @keyframes fadeIn { to { opacity: 0 } } s { animation: fadeIn 1s forwards }`
  const html = `<b class="row">b</b><q>q</q><u>u</u><s>s</s><button>x</button><p class="card-body">p</p>
    <style>*{font-weight:900} i{color:rgb(9,9,9)}</style><i id="NuvikSystem">i</i>`
  show({ html, css })
  expect(readAppStyles()).toEqual(before)
  expect(document.fonts.size).toBe(faces)
  // An element with an id in the document itself becomes a property of `window`; one in a shadow
  // tree does not.
  expect(window).not.toHaveProperty('NuvikSystem')
  const style = (selector: string) => getComputedStyle(cardPage().querySelector(selector)!)
  expect(style('.anki-card')).toMatchObject({ color: 'rgb(1, 2, 3)', fontSize: '30px' })
  expect(style('.card-body').color).toBe('rgb(4, 5, 6)')
  expect(style('u').color).toBe('rgb(7, 8, 9)')
  // These two values come from the `<style>` inside the side, which `stylesIn` collects, and not
  // from the template in `css`.
  expect(style('i')).toMatchObject({ color: 'rgb(9, 9, 9)', fontWeight: '900' })
  expect(style('b')).toMatchObject({ display: 'inline', opacity: '1' })
  expect(style('button').display).toBe('none')
  expect(cardPage().querySelector('s')!.getAnimations()).toHaveLength(1)
  // A fixed box with `inset: 0` measures as high as the host here, so it is laid out against the
  // card and not the window.
  expect(cardPage().querySelector('q')!.offsetHeight).toBe(host.offsetHeight)
  app.remove()
})

test.each([
  ['only black on white', '', 'rgb(255, 255, 255)'],
  ['rules for the night', '.nightMode b { color: pink }', 'rgba(0, 0, 0, 0)'],
  ['a ground for the night', '.card.night_mode { background: navy }', 'rgb(0, 0, 128)'],
])('a template with %s in the dark', (_, css, ground) => {
  setTheme('dark')
  // `faceSheets` looks for `night_?mode` in any case. The first row has no match and gets the
  // paper sheet; `nightMode` and `night_mode` both match and get the night sheet instead, which
  // leaves the second row transparent and the third on its own navy.
  show({ html: 'a', css: `.card { color: black; background: white } ${css}` })
  const { backgroundColor, padding, borderRadius } = getComputedStyle(face())
  expect([backgroundColor, padding]).toEqual([ground, '16px'])
  // Padding and corners must be equal in both themes, so that a switch does not move the text. It
  // also puts the shared theme back for later tests.
  flushSync(() => setTheme('light'))
  expect(getComputedStyle(face())).toMatchObject({ padding, borderRadius })
})

test('dark text without a ground gets paper in the dark, and keeps its italics', () => {
  setTheme('dark')
  // The colour stands only in the markup, so this covers the part of `faceSheets` that searches
  // the side as well as the template.
  show({ html: '<i style="color: #222">a</i>' })
  expect(getComputedStyle(face())).toMatchObject({
    backgroundColor: 'rgb(255, 255, 255)',
    padding: '16px',
  })
  // `style` lets the browser slant a font that has no italics, but not fake a bold one.
  expect(getComputedStyle(face().querySelector('i')!).fontSynthesis).toBe('style')
  // The British spelling matters: `colours` does not contain `color`, so the search for colours
  // finds nothing and no paper is added.
  show({ html: 'no colours of its own' })
  expect(getComputedStyle(face()).backgroundColor).toBe('rgba(0, 0, 0, 0)')
  setTheme('light')
})

test('an app card shows its word as a header once its sound is there', async () => {
  const { front, back } = wordCardSides('run', 'rʌn', [{ pos: 'v.', text: '跑' }])
  const card = { word: 'run', phonetic: 'rʌn', isNuvik: true, soundFilename: 'run.mp3' }
  show({ ...card, html: front })
  // `stripPlayButtons` leaves a missing button in place, so the side is not equal to the bare word
  // and gets no header with the phonetic text.
  expect(face().textContent).toBe('run')
  expect(face().querySelector('.vesk-play-btn--missing')).not.toBeNull()

  await store('run.mp3')
  await preloadCardAudio(['run.mp3'])
  // The trailing space makes the prop a new value; `tidyFace` trims it before the side is compared
  // with the word.
  show({ ...card, html: `${front} ` })
  expect(face().textContent).toContain('/rʌn/')
  for (const html of [front, back]) {
    // With header and definitions both taken out, the empty summary wrapper has to go too, or its
    // `<div>` would remain.
    expect(markupOf(html, { ...card, layout: 'study', isSummaryCard: true })).toBe('')
  }
  const detail = { isSummaryCard: true, detailContent: <p>detail</p> }
  expect(markupOf(back, { ...card, ...detail })).not.toContain('跑')
  // `textContent` of the host leaves out shadow trees, so the detail is found outside the card's
  // page.
  expect(host.textContent).toContain('detail')
})

test('a card of a former version shows its word and definitions in study', () => {
  // The header is a block inside a block, so both closing tags must go with it; one left over
  // would show up in the comparison.
  const word = '<div class="nuvik-word-display"><div class="nuvik-word">run</div></div>'
  const definitions = '<div class="definitions-grid"><span class="def-text">跑</span></div>'
  const card = { word: 'run', isNuvik: true, layout: 'study' } as const
  expect(markupOf(word + definitions, card)).toBe(definitions)
  show({ ...card, html: 'run' })
  expect(face().textContent).toContain('run')
})

test('a side plays its first sound once, and again for another key', async () => {
  await store('a.mp3')
  await store('b.mp3')
  const study = { autoPlay: true, layout: 'study' } as const
  const front = { ...study, html: '[sound:a.mp3][sound:b.mp3]', replayAudioKey: 'front:0' }
  show(front)
  await waitFor(() => expect(cardAudioCache.size).toBe(2))
  const [a, b] = ['a.mp3', 'b.mp3'].map((name) => cardAudioCache.get(name))
  // The key is still `front:0`, so this render must not add a second entry.
  show(front)
  expect(played).toEqual([a])
  show({ ...study, html: '[sound:b.mp3]', replayAudioKey: 'back:0' })
  expect(played).toEqual([a, b])
  // Only the number in the key differs from the first render, and that is enough to play `a.mp3`
  // again.
  show({ ...front, replayAudioKey: 'front:1' })
  expect(played).toEqual([a, b, a])
})

test('a sound stops with its card, and does not begin after it', async () => {
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause')
  await store('a.mp3')
  await preloadCardAudio(['a.mp3'])
  show({ html: '[sound:a.mp3]', autoPlay: true })
  await waitFor(() => expect(played).toHaveLength(1))
  await store('b.mp3')
  // `b.mp3` is stored but not preloaded, so its URL is still being looked up when the card is
  // replaced.
  const late = playSoundFile('b.mp3')
  // The new `key` makes React unmount the old card instead of updating it.
  flushSync(() => root.render(<CardRenderer key="next" html="silent" autoPlay />))
  await waitFor(() => expect(pause).toHaveBeenCalledOnce())
  // Waits until the late call has settled; checked earlier, the count would prove nothing.
  await late
  expect(played).toHaveLength(1)
})

test('taps play sounds, open sections and never leave for another page', async () => {
  await store('A.mp3')
  show({
    html: `<div class="section" onclick="toggle('x')">more [SOUND:A.mp3]</div><p id="ext_x">text</p>
      <p class="section" id="vocab">words</p><p id="ext_vocab" style="display: none">list</p>
      <a href="#/a">a</a><svg><a xlink:href="#/b"><text>b</text></a></svg>
      <map><area href="//c.example"></map><a href="https://d.example">d</a>`,
  })
  const shown = (id: string) => face().querySelector<HTMLElement>(`#ext_${id}`)!.style.display
  const button = () => face().querySelector<HTMLElement>('.vesk-play-btn')!
  expect(button().className).toContain('missing')
  button().click()
  await waitFor(() => expect(button().className).toBe('vesk-play-btn'))
  expect(played).toEqual([cardAudioCache.get('A.mp3')])
  // The button lies inside the section, yet the tap only played: `answerTap` returns after a sound
  // and does not reach the section.
  expect(shown('x')).toBe('')

  for (const section of face().querySelectorAll<HTMLElement>('.section')) section.click()
  // An empty `display` counts as open, so the first section goes from '' to `none`, while the
  // second starts at `none` and goes to `block`.
  expect([shown('x'), shown('vocab')]).toEqual(['none', 'block'])
  const links = [...face().querySelectorAll(':any-link')]
  // `dispatchEvent` returns false once a listener has called `preventDefault`, so true here means
  // that the link does not open.
  const stays = links.map((link) => !link.dispatchEvent(tap()))
  // Only the last link begins with `https:`; the two hash links and the area without a scheme are
  // held back.
  expect(stays).toEqual([true, true, true, false])
  expect(links.every((link) => link.getAttribute('target') === '_blank')).toBe(true)
})

/** Nothing opens by it, unlike by a real one. */
function tap(): Event {
  // Without `cancelable`, `preventDefault` would have no effect; `bubbles` and `composed` carry
  // the event to listeners above the link, even beyond the shadow root.
  return new CustomEvent('click', { bubbles: true, composed: true, cancelable: true })
}
