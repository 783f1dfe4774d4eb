import { expect, onTestFinished, test } from 'vitest'
import type { EngineBook } from '../../shared/book'
import type { RendererEvents, ViewLocation } from '../../shared/renderer'
import { makeTxtBook, TXT_PAYLOAD_MIME } from '../../txt'
import { View } from '../../view'

const CHAPTERS = ['Morning', 'Noon', 'Evening']

function txtBook(): Promise<EngineBook> {
  const chapters = CHAPTERS.map((title) => ({
    title,
    paragraphs: Array.from({ length: 30 }, (_, paragraph) =>
      Array.from({ length: 50 }, (_, word) => `${title}${paragraph}.${word}`).join(' '),
    ),
  }))
  const payload = JSON.stringify({ title: 'A day', chapters })
  return makeTxtBook(new Blob([payload], { type: TXT_PAYLOAD_MIME }))
}

/** Opens a book on a phone's screen, as the reader page does. */
async function open(book: EngineBook, flow: string, lastLocation?: string): Promise<View> {
  const view = new View()
  Object.assign(view.style, { position: 'fixed', inset: '0 auto auto 0' })
  Object.assign(view.style, { display: 'block', width: '390px', height: '700px' })
  document.body.append(view)
  onTestFinished(() => {
    view.close()
    view.remove()
  })
  await view.open(book)
  const { renderer } = view
  renderer.addEventListener('prepare-view', (event) => {
    ;(event as CustomEvent<RendererEvents['prepare-view']>).detail.resolve()
  })
  const layout = { flow, gap: '8%', 'top-margin': '20px', 'bottom-margin': '40px' }
  for (const [name, value] of Object.entries(layout)) renderer.setAttribute(name, value)
  await view.init({ lastLocation })
  return view
}

const place = (view: View) => view.lastLocation as ViewLocation
const visibleText = (view: View) => place(view).range!.toString()
const firstWords = (view: View) => visibleText(view).trim().slice(0, 40)

test.each(['paginated', 'scrolled'])(
  'a text book is read, left and opened again, %s',
  async (flow) => {
    const book = await txtBook()
    const view = await open(book, flow)
    expect(place(view)).toMatchObject({ tocItem: { label: 'Morning' }, bookCurrentPage: 1 })

    await view.goTo('txt-1')
    expect(place(view)).toMatchObject({ tocItem: { label: 'Noon' }, section: { current: 1 } })
    await view.next()
    await view.next()
    await expect.poll(() => place(view).chapterLocation.current).toBe(3)
    const { cfi, bookCurrentPage, bookTotalPages } = place(view)
    expect(cfi).toMatch(/^epubcfi\(\/6\/4!/)
    expect(bookCurrentPage).toBeGreaterThan(3)
    expect(bookTotalPages).toBeGreaterThan(bookCurrentPage)

    const again = await open(await txtBook(), flow, cfi)
    expect(visibleText(again)).toContain(firstWords(view))

    await again.goToFraction(1)
    expect(place(again)).toMatchObject({ tocItem: { label: 'Evening' }, section: { current: 2 } })
    expect(again.renderer.atEnd).toBe(true)
    again.history.back()
    await expect.poll(() => visibleText(again)).toContain(firstWords(view))
  },
)
