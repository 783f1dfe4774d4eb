/*
 * Drives a whole View in a real browser with a small book and a fake renderer in place of the
 * paginator. Before each test a new view is opened and its events are gathered in 'heard'; the
 * tests then navigate, tap or search and look at the last events and at the chapter shown. Opening
 * the book shows no position yet: init() or goTo() has to follow. The groups cover positions and
 * history, taps on the page, and the services that work on text, such as search, speech and
 * narration.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { PATIENCE_MS, waitFor } from '../../../tests/fixtures/waitFor'
import { Overlayer } from '../overlayer'
import type { ViewLocation } from '../shared/renderer'
import { View, type ViewEvents } from '../view'
import { bookOf, FakeRenderer } from '../view/__tests__/fakeRenderer'
import { page } from '../view/pageGlobals'

// The empty module keeps the real paginator from being loaded, which leaves its tag name free for
// the fake one.
vi.mock('../paginator', () => ({}))

/**
 * The second chapter carries the targets of the tap tests: an ordinary link, a note reference, a
 * script link, a free image, one inside a reference, and links in a drawing and an image map. The
 * order of its anchors and images matters, because tests pick them by position.
 */
const BOOK = bookOf([
  '<p>The first chapter begins. It is short.</p>',
  `<p id="words">Call me by my name, said the whale.</p>
   <p><a href="c0">ordinary link</a> and a note<a role="doc-noteref" href="c2#n1">1</a>
   <a role="doc-noteref" href="javascript:alert(1)">x</a></p>
   <img width="40" height="40"><a role="doc-noteref" href="c0"><img width="10" height="10"></a>
   <svg><a xlink:href="c0">drawn link</a></svg><map><area href="c0"></map>`,
  '<p>The third chapter has the notes.</p><aside id="n1" role="doc-footnote">A note.</aside>',
])

let view: View
let heard: { type: string; detail: unknown }[]

// A tag name can be defined once per page, so this cannot move into beforeEach.
beforeAll(() => customElements.define('tessary-paginator', FakeRenderer))

beforeEach(async () => {
  view = new View()
  document.body.append(view)
  heard = []
  const types: (keyof ViewEvents)[] = [
    'relocate',
    'click-view',
    'click-image',
    'link',
    'external-link',
    'show-annotation',
  ]
  for (const type of types) {
    view.addEventListener(type, (event) => {
      heard.push({ type, detail: (event as CustomEvent).detail })
    })
  }
  await view.open(BOOK)
})

afterEach(() => {
  view.close()
  view.remove()
  // The sections of BOOK are shared by all the tests; without this a section made to fail would
  // stay damaged for the next one.
  vi.restoreAllMocks()
})

const renderer = () => view.renderer as FakeRenderer
const shownDoc = () => renderer().getContents()[0]?.doc as Document
const last = () => heard.at(-1)

/**
 * Drains a search to its end and so also keeps the progress items and the closing 'done'.
 */
async function collect<T>(items: AsyncIterable<T>): Promise<T[]> {
  const all: T[] = []
  for await (const item of items) all.push(item)
  return all
}

describe('positions', () => {
  test('a saved position comes back, and moves on with the reader', async () => {
    // /6/4 is the second section, and characters 5 to 7 of 'Call me by my name' are 'me'. The
    // position told afterwards has the paragraph's id added.
    await view.init({ lastLocation: 'epubcfi(/6/4!/4/2,/1:5,/1:7)' })
    const location = last()!.detail as ViewLocation
    expect(location).toMatchObject({
      cfi: 'epubcfi(/6/4!/4/2[words],/1:5,/1:7)',
      section: { current: 1, total: 3 },
      chapterLocation: { current: 1, total: 10 },
      tocItem: { label: 'Chapter 1' },
    })
    expect(location.range!.toString()).toBe('me')

    // The reader turns a page after the restored place, so going back must lead to that page and
    // no longer to the two saved letters.
    renderer().relocate({ reason: 'page' })
    await view.goTo(0)
    view.history.back()
    await waitFor(() => expect(view.lastLocation!.section!.current).toBe(1))
    expect(view.lastLocation!.range!.toString()).toContain('Call me by my name')
  })

  test('going back returns to the screen that was left, and to no place never shown', async () => {
    await view.init({ lastLocation: 1 })
    renderer().scrolled = true
    // A screen turned in scrolled flow is reported without a reason.
    renderer().relocate({ range: null, scrollTop: 800 })
    // The first jump resolves without showing anything. The view therefore never was at section 0,
    // and going back from section 2 must lead to section 1. The three calls are the two jumps and
    // the way back.
    const goTo = vi.spyOn(renderer(), 'goTo').mockResolvedValueOnce()
    await view.goTo(0)
    await view.goTo(2)
    view.history.back()
    await waitFor(() => expect(goTo).toHaveBeenCalledTimes(3))
    expect(goTo.mock.lastCall).toEqual([{ index: 1 }])
  })

  test.each([
    ['a section past the end', 'epubcfi(/6/40!/4/2/1:0)'],
    ['no position at all', null],
    ['a text that names nothing', 'gone'],
  ])('%s opens the book at its beginning', async (_, lastLocation) => {
    await view.init({ lastLocation })
    expect(view.lastLocation!.section!.current).toBe(0)
    // A target that cannot be resolved leaves no entry in the history.
    await view.goTo('gone')
    expect(view.history.canGoBack).toBe(false)
  })

  test('a damaged first chapter does not leave the page empty', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    // Section 0 fails to load, so the view moves on to section 1 instead of stopping at the error.
    const load = vi.spyOn(BOOK.sections[0]!, 'load').mockRejectedValue(new Error('damaged'))
    await view.init({})
    expect(load).toHaveBeenCalled()
    expect(view.lastLocation!.section!.current).toBe(1)
  })

  test('a position is told once until it changes', async () => {
    await view.init({})
    const told = () => heard.filter(({ type }) => type === 'relocate').length
    renderer().scrolled = true
    const before = told()
    // Scroll positions are compared as whole pixels: 100.2 becomes 100, while 100.6 and 100.8 both
    // become 101. Three reports thus give two events.
    for (const scrollTop of [100.2, 100.6, 100.8]) renderer().relocate({ scrollTop, fraction: 0 })
    expect(told() - before).toBe(2)
  })

  test('a scrolled chapter ends on its last page', async () => {
    await view.init({})
    // The renderer's page 9 is told as 10, so a chapter of ten pages can be read to 10 of 10.
    Object.assign(renderer(), { scrolled: true, pages: 10, page: 9 })
    renderer().relocate({ scrollTop: 5000, fraction: 0.9 })
    expect(view.lastLocation!.chapterLocation).toEqual({ current: 10, total: 10 })
  })

  test('a book opens without its page-count cache', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // The failure is thrown by the call itself and not reported through a request, so it has to be
    // caught around open().
    vi.spyOn(indexedDB, 'open').mockImplementation(() => {
      throw new DOMException('private window', 'SecurityError')
    })
    // The shared view was opened before the failure was set up, so a second one has to go through
    // opening.
    const other = new View()
    document.body.append(other)
    await other.open(BOOK)
    await other.init({ lastLocation: 2 })
    expect(other.lastLocation!.section!.current).toBe(2)
    other.remove()
  })
})

describe('taps', () => {
  beforeEach(() => view.init({ lastLocation: 1 }))

  test('a tap on text is told in page coordinates, unless a text is selected', () => {
    const doc = shownDoc()
    const click = () => {
      const event = new MouseEvent('click', { clientX: 100, clientY: 50, bubbles: true })
      doc.querySelector('p')!.dispatchEvent(event)
    }
    click()
    // The click is given in the coordinates of the chapter's frame. The frame's place in the page
    // is added, here 40 pixels down, so 50 becomes 90.
    expect(last()).toEqual({ type: 'click-view', detail: { x: 100, y: 90, index: 1 } })
    heard = []
    // With text selected, the click belongs to the selection and must not be told as a tap.
    doc.getSelection()!.selectAllChildren(doc.querySelector('p')!)
    click()
    expect(heard).toEqual([])
  })

  test('a tap beside an open note only closes it, on the text and on the margin', () => {
    const closeFootNote = vi.fn()
    Object.assign(page, { isFootNoteOpen: () => true, closeFootNote })
    // The first click lands in the chapter's document and the second on the renderer around it.
    // They arrive by different ways, and both must close the note.
    shownDoc().querySelector('p')!.click()
    renderer().click()
    // The page object is shared, so it is cleared before the assertions, which could end the test
    // early.
    Object.assign(page, { isFootNoteOpen: undefined, closeFootNote: undefined })
    expect(closeFootNote).toHaveBeenCalledTimes(2)
    expect(heard.map(({ type }) => type)).not.toContain('click-view')
  })

  test('only references to notes stay links, and none may run code', async () => {
    const [ordinary, note, script] = shownDoc().querySelectorAll<HTMLElement>('a')
    expect(ordinary!.hasAttribute('href')).toBe(false)
    // The class remains as a sign that a link was here, while the missing href keeps a tap from
    // following it.
    expect(ordinary!.className).toBe('nuvik-link-stripped')
    // A link left in place would carry the chapter's frame away.
    expect(shownDoc().querySelectorAll('svg [*|href], area[href]')).toHaveLength(0)

    const opened = vi.spyOn(window, 'open').mockReturnValue(null)
    // The script address is reported to the host as an external link, but no window is opened for
    // it.
    script!.click()
    expect(last()!.type).toBe('external-link')
    expect(opened).not.toHaveBeenCalled()

    note!.click()
    expect(last()).toMatchObject({ type: 'link', detail: { href: 'c2#n1' } })
    await waitFor(() => expect(view.lastLocation!.section!.current).toBe(2))
  })

  test('an image opens by a click, inside a reference it does not', () => {
    const [picture, linked] = shownDoc().querySelectorAll('img')
    picture!.click()
    expect(last()).toEqual({ type: 'click-image', detail: { img: picture } })
    // The image sits inside a note reference, so the reference takes the click.
    linked!.click()
    expect(last()!.type).toBe('link')
  })

  test.each([
    [600, ['click-image']],
    [200, ['click-view']],
  ])('an image touched for %i ms sends %j', async (duration, expected) => {
    // The chapter on screen was loaded before the window had this property. Leaving it and coming
    // back loads it again as on a touch device.
    Object.assign(window, { ontouchstart: null })
    await view.goTo(0)
    await view.goTo(1)
    const picture = shownDoc().querySelector('img')!
    // Timers are faked only now, after the navigation, which may need real ones. From here the
    // length of the touch is set by hand.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    heard = []
    picture.dispatchEvent(new Event('touchstart'))
    vi.advanceTimersByTime(duration)
    picture.dispatchEvent(new Event('touchend'))
    // Browsers send a click after a touch. After a long press it must not add a second event;
    // after a short one it is the tap itself.
    picture.click()
    vi.useRealTimers()
    Reflect.deleteProperty(window, 'ontouchstart')
    expect(heard.map(({ type }) => type)).toEqual(expected)
  })

  test('a tap on an annotation tells the word; marks of the system let it through', async () => {
    // The view leaves the drawing to its listeners; without this one no highlight would be there
    // to tap.
    view.addEventListener('draw-annotation', (event) => {
      const { draw } = (event as CustomEvent<ViewEvents['draw-annotation']>).detail
      draw(Overlayer.highlight, { color: 'blue' })
    })
    const value = 'epubcfi(/6/4!/4/2,/1:0,/1:30)'
    // The same place with the ribbon prefix in front is a mark of the system: adding it returns
    // nothing, and a tap goes through it to the page.
    const ribbon = { value: `nuvik-ribbon:${value}` }
    expect(await view.addAnnotation(ribbon)).toBeUndefined()

    const doc = shownDoc()
    const word = doc.createRange()
    // Characters 14 to 18 are 'name'. The tap below lands four pixels inside its left edge, so the
    // word told by the event can be checked exactly.
    word.setStart(doc.querySelector('p')!.firstChild!, 14)
    word.setEnd(doc.querySelector('p')!.firstChild!, 18)
    const { left, top, height } = word.getBoundingClientRect()
    const tap = () => {
      const at = { clientX: left + 4, clientY: top + height / 2, bubbles: true, cancelable: true }
      doc.querySelector('p')!.dispatchEvent(new MouseEvent('click', at))
    }
    tap()
    expect(last()!.type).toBe('click-view')

    expect(await view.addAnnotation({ value })).toEqual({ index: 1, label: 'Chapter 1' })
    tap()
    const { type, detail } = last()!
    expect(type).toBe('show-annotation')
    expect((detail as ViewEvents['show-annotation']).wordRange!.toString()).toBe('name')

    // Once the annotation is deleted, the same tap is an ordinary one again.
    await view.deleteAnnotation({ value })
    tap()
    expect(last()!.type).toBe('click-view')
  })
})

describe('text services', () => {
  test('a search tells its progress and the hits of each section, past a damaged one', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // The middle section cannot be read. Its progress of 2/3 is still told, without hits, and the
    // search goes on to the third.
    vi.spyOn(BOOK.sections[1]!, 'createDocument').mockRejectedValue(new Error('damaged'))
    await view.init({ lastLocation: 2 })
    const items = await collect(view.search({ query: 'chapter' }))
    const hits = (label: string, pre: string) => ({
      label,
      subitems: [{ cfi: expect.any(String), excerpt: expect.objectContaining({ pre }) }],
    })
    // The progress of a section comes before its hits.
    expect(items).toEqual([
      { progress: 1 / 3 },
      hits('Chapter 0', 'The first '),
      { progress: 2 / 3 },
      { progress: 1 },
      hits('Chapter 2', 'The third '),
      'done',
    ])

    const marks = () => renderer().getContents()[0]!.overlayer!.element.childElementCount
    // Hits are also marked in the chapter on screen. Going to section 0 draws its own mark there,
    // and a new search without hits takes it away.
    await waitFor(() => expect(marks()).toBe(1))
    await view.goTo(0)
    await waitFor(() => expect(marks()).toBe(1))
    await collect(view.search({ query: 'nowhere', index: 0 }))
    expect(marks()).toBe(0)
  })

  test('a new search ends the one before it', async () => {
    await view.init({ lastLocation: 0 })
    // Not awaited on purpose: the first search has begun and is still under way when the second
    // one starts. It then ends without hits and even without 'done', so its caller cannot take it
    // for a complete search.
    const old = collect(view.search({ query: 'chapter', index: 0 }))
    const items = await collect(view.search({ query: 'nowhere', index: 0 }))
    expect(await old).toEqual([])
    expect(items).toEqual(['done'])
    expect(renderer().getContents()[0]!.overlayer!.element.childElementCount).toBe(0)
  })

  test('the spoken sentence is marked beside a highlight of the same words', async () => {
    await view.init({ lastLocation: 0 })
    const layer = renderer().getContents()[0]!.overlayer!
    view.initTTS()
    const { tts } = view
    const { cfi, text } = tts!.currentDetail()!
    expect(text).toBe('The first chapter begins.')
    // A highlight is put under the very CFI the spoken sentence has. The two must not share a key
    // in the layer, or marking the sentence would replace the highlight and stopping would remove
    // it.
    layer.add(cfi!, shownDoc().createRange(), Overlayer.highlight)

    expect(tts!.highlightCfi(cfi!)).toEqual({ text, cfi })
    expect(layer.element.childElementCount).toBe(2)
    // Stopping removes the mark of the spoken sentence and leaves the highlight.
    view.initTTS(true)
    expect(layer.element.childElementCount).toBe(1)

    // On the same document the existing object is kept, and with it the place reached. A new
    // chapter needs a new one.
    view.initTTS()
    expect(view.tts).toBe(tts)
    await view.goTo(2)
    view.initTTS()
    expect(view.tts!.doc).toBe(shownDoc())
  })

  test('narration marks the element being spoken', async () => {
    // The narration player is reduced to an event source with a start() that does nothing, so the
    // test decides when an element is spoken.
    const player = Object.assign(new EventTarget(), { start: vi.fn() })
    const sections = BOOK.sections.map((section) => ({ ...section, mediaOverlay: {} }))
    // beforeEach has already opened the plain book, so it is closed before the narrated one takes
    // its place.
    view.close()
    await view.open({ ...BOOK, sections, getMediaOverlay: () => player })
    // The event names an element in the third section, which is not on screen yet. The view has to
    // go there first, hence the wait for the class.
    player.dispatchEvent(new CustomEvent('highlight', { detail: { text: 'c2#n1' } }))
    const note = await vi.waitUntil(
      () => shownDoc()?.querySelector('.-epub-media-overlay-active'),
      PATIENCE_MS,
    )
    expect(note.id).toBe('n1')
    player.dispatchEvent(new CustomEvent('unhighlight'))
    expect(note.className).toBe('')
  })
})
