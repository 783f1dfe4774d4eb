/*
 * Measures on a slowed page with a used profile how long a novel takes to open, and how soon a
 * tapped word gets a sign and a meaning. Each round takes another novel: it starts the app anew,
 * opens the book, jumps to a long chapter and looks up four words. The bare side lays out markup
 * read from the open reader, so it can run only after the book is shown.
 */
import type { Browser, Page } from 'playwright'
import type { View } from '../../engine/src/view'
import { shelfTile } from '../../tests/journeys/steps/bookshelf'
import { bookIsShown, wordBox } from '../../tests/journeys/steps/reading'
import { type BenchResult, median } from './bench'
import { showBareFrame } from './reading'
import { serveBuiltSite } from './site'
import { NOVELS, openUsedSite, SETTLED_MS, slowDown } from './usedPhone'

/** Each opens another novel. */
const ROUNDS = 5
/** Longer than the lookup panel fades. */
const FADE_MS = 350

/** The longest chapter, with words at its beginning. */
const CHAPTER = 'chapter-54'
const PARAGRAPH = 'The Cape of Good Hope'
const WORDS = ['watery', 'region', 'corners', 'highway']

const NAMES = {
  opening: 'slow phone: from the shelf to the text, first novel after a start',
  sign: 'slow phone: from a tap on a word to a sign, slowest of four after a jump',
  meaning: 'slow phone: from a tap on a word to its meaning, slowest of four after a jump',
}

/** All beside a bare frame that lays out the same chapter. */
export async function measureSlowReading(
  browser: Browser,
  isWanted: (name: string) => boolean,
): Promise<BenchResult[]> {
  if (!Object.values(NAMES).some(isWanted)) return []
  const app = await serveBuiltSite()
  const page = await openUsedSite(browser, app.url)
  try {
    await slowDown(page)
    const ours = { opening: [] as number[], sign: [] as number[], meaning: [] as number[] }
    const bare = { opening: [] as number[], jump: [] as number[] }
    for (const { title } of NOVELS.slice(0, ROUNDS)) {
      ours.opening.push(await openAfterStart(page, title))
      await bookIsShown(page)
      bare.opening.push(await page.evaluate(showBareFrame, await markupOf(page, '')))
      await jump(page)
      const lookups: Lookup[] = []
      for (const word of WORDS) lookups.push(await lookUp(page, word))
      // The slowest of the four stands for the round, and the median over the rounds is taken at
      // the end: signs after 90, 40, 300 and 50 ms give 300.
      ours.sign.push(Math.max(...lookups.map(({ sign }) => sign)))
      ours.meaning.push(Math.max(...lookups.map(({ meaning }) => meaning)))
      // Sign and meaning share this figure as their bare side.
      bare.jump.push(await page.evaluate(showBareFrame, await markupOf(page, CHAPTER)))
    }
    return [
      { name: NAMES.opening, ours: median(ours.opening), bare: median(bare.opening) },
      { name: NAMES.sign, ours: median(ours.sign), bare: median(bare.jump) },
      { name: NAMES.meaning, ours: median(ours.meaning), bare: median(bare.jump) },
    ].filter(({ name }) => isWanted(name))
  } finally {
    await page.close()
    app.close()
  }
}

async function openAfterStart(page: Page, title: string): Promise<number> {
  // Leaving for a blank page makes the next `goto` load the document anew; between two hashes of
  // one page it would only change the hash.
  await page.goto('about:blank')
  await page.goto('/#/bookshelf')
  const tile = shelfTile(page, title).getByRole('button', { name: title, exact: true })
  await tile.waitFor()
  await page.waitForTimeout(SETTLED_MS)
  return tile.evaluate(async (button: HTMLElement) => {
    const from = performance.now()
    button.click()
    do await new Promise(requestAnimationFrame)
    while (!document.querySelector('.reader-veil[data-lowered]'))
    return performance.now() - from
  })
}

type ReaderWindow = Window & { reader: { view: View } }

/** The chapter whose file is named so, the first one without a name. */
function markupOf(page: Page, name: string): Promise<string> {
  // The callback runs in the outer page and reaches the reader through the frame's window, which
  // works only while both share an origin.
  return page.evaluate(async (name) => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const { sections } = (frame.contentWindow as ReaderWindow).reader.view.book!
    const doc = await sections.find(({ id }) => String(id).includes(name))!.createDocument!()
    return doc.documentElement.outerHTML
  }, name)
}

/** Goes to the long chapter as from the contents, and returns as soon as it is shown. */
async function jump(page: Page): Promise<void> {
  await page.evaluate(async (name) => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const { view } = (frame.contentWindow as ReaderWindow).reader
    const index = view.book!.sections.findIndex(({ id }) => String(id).includes(name))
    // The message is delivered asynchronously, so the loop below waits until the renderer's first
    // content is the wanted section.
    frame.contentWindow!.postMessage(
      { type: 'goToHref', data: view.book!.sections[index]!.id },
      '*',
    )
    do await new Promise(requestAnimationFrame)
    while (view.renderer.getContents()[0]?.index !== index)
  }, CHAPTER)
}

interface Lookup {
  sign: number
  meaning: number
}

async function lookUp(page: Page, word: string): Promise<Lookup> {
  const { x, y } = await wordBox(page, PARAGRAPH, word)
  const lookup = await page.evaluateHandle(() => {
    const frame = document.querySelector<HTMLIFrameElement>('.reader-engine iframe')!
    const { renderer } = (frame.contentWindow as ReaderWindow).reader.view
    const { doc, overlayer } = renderer.getContents()[0]!
    // The tap is stamped by the clock of the chapter's document, sign and meaning by that of the
    // outer page, and the two clocks have different origins. Adding `timeOrigin` makes them
    // comparable: a tap at 5000 + 200 and a sign at 1000 + 4350 lie 150 ms apart.
    const now = () => performance.timeOrigin + performance.now()
    const shown = async (isShown: () => unknown) => {
      do await new Promise(requestAnimationFrame)
      while (!isShown())
      return now()
    }
    const tapped = new Promise<number>((resolve) => {
      const { timeOrigin } = doc.defaultView!.performance
      const onTap = ({ timeStamp }: Event) => resolve(timeOrigin + timeStamp)
      // Capturing lets this listener see the click before handlers further in can stop it, and
      // `once` removes it before the next word.
      doc.addEventListener('click', onTap, { capture: true, once: true })
    })
    // All three watches start before the tap. The check for the sign needs an overlay without
    // children at that moment, or the first frame would already meet it.
    const times = Promise.all([
      tapped,
      shown(() => overlayer!.element.childElementCount),
      shown(() => document.querySelector('.lookup-meaning')),
    ])
    // Wrapped in an object, as a bare promise would be awaited here, before the tap happens.
    return { times }
  })
  await page.touchscreen.tap(x, y)
  const [tapped, sign, meaning] = await lookup.evaluate(({ times }) => times)
  // Closes the lookup; the pause after it lets the panel fade, so that the check for the next word
  // does not find the old meaning.
  await page.locator('[data-hole-overlay]').click({ position: { x: 4, y: 4 } })
  await page.waitForTimeout(FADE_MS)
  return { sign: sign - tapped, meaning: meaning - tapped }
}
