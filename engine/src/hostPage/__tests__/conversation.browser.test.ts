/*
 * Drives the reader page in a real frame through its message protocol and checks what it answers
 * or shows. The first test walks through `STEPS`, sending one command after another on the same
 * reader, so each step inherits the state the earlier ones left. It then provokes the events that
 * no command brings and compares the outcome with the names in `MSG`. The other two tests open
 * readers of their own, for the underline of a tapped word and for commands from a stranger.
 */
import { expect, test } from 'vitest'
import {
  openInFrame,
  type ReaderFrame,
  startFrame,
  turnPage,
} from '../../../../tests/fixtures/readerFrame'
import { findText, textAtRest } from '../../controller/selection/__tests__/textOnPage'
import { type Commands, type Events, MSG } from '../../protocol'

/**
 * A range in the first section: offsets 2 to 7 of "A whale swam by." are the word "whale".
 */
const WHALE = 'epubcfi(/6/2!/4/4,/1:2,/1:7)'

const paragraphs = (name: string) =>
  Array.from({ length: 30 }, (_, p) => `A whale swam by. ${name} sentence ${p} walked on slowly.`)
const article = new Blob(
  [
    JSON.stringify({
      chapters: ['One', 'Two'].map((title) => ({ title, paragraphs: paragraphs(title) })),
      layout: 'article',
      articleEnd: { targetCount: 1, targetWords: ['whale'] },
    }),
  ],
  { type: 'application/x-nuvik-txt' },
)

const inText = (selector: string) => (reader: ReaderFrame) =>
  reader.chapter().doc.querySelectorAll(selector).length > 0
/**
 * The value has to match exactly. Mask 24 is 8 + 16, bits 3 and 4, so `setTierGate` must leave "3
 * 4" in the attribute; a missing attribute is null and does not equal an empty string.
 */
const rootSays =
  (name: string, value: string) =>
  ({ chapter }: ReaderFrame) =>
    chapter().doc.documentElement.getAttribute(name) === value
/**
 * Finds a drawn shape by its fill alone, so the colour strings must be spelled just as the overlay
 * writes them.
 */
const drawn = (fill: string) => (reader: ReaderFrame) =>
  reader.chapter().overlayer!.element.querySelector(`[fill="${fill}"]`) !== null
const not = (effect: Effect) => (reader: ReaderFrame) => !effect(reader)

const isMarked = inText('.wlm-1')
const isLookedUp = drawn('rgba(1, 2, 3, 0.5)')
const isBlue = drawn('rgba(59, 130, 246, 0.35)')
const isRose = drawn('rgba(244, 63, 94, 0.35)')
const isBookmarked = drawn('#3b82f6')
const selects = ({ chapter }: ReaderFrame) => chapter().doc.getSelection()?.isCollapsed === false
const isHearing = ({ view }: ReaderFrame) => view().oldValue !== null

type Effect = (reader: ReaderFrame) => boolean
/**
 * A function is called only when its step is due, for data that has to be taken from an earlier
 * answer.
 */
type Payload<Name extends keyof Commands> =
  Commands[Name] | ((reader: ReaderFrame) => Commands[Name])
interface Step<Name extends keyof Commands> {
  data?: Payload<Name>
  /** What the page answers, or what can be seen on it. */
  reply?: keyof Events
  effect?: Effect
  before?: (reader: ReaderFrame) => void
}

/**
 * Looks at the latest relocation only; before the first one the result is false, so polling can go
 * on.
 */
const sectionIs = (index: number) => (reader: ReaderFrame) =>
  reader.all('onRelocated').at(-1)?.sectionIndex === index

/**
 * Without a selection to begin with, the steps that clear it would pass even if the command did
 * nothing.
 */
function selectText(reader: ReaderFrame): void {
  const { doc } = reader.chapter()
  doc.getSelection()!.selectAllChildren(doc.querySelector('p')!)
}

/**
 * Clicks the middle of the word. The event goes to the parent element, since the range starts in a
 * text node, and the coordinates tell which word was meant.
 */
function tap(reader: ReaderFrame, text: string): void {
  const range = findText(reader, text)
  const { left, right, top, bottom } = range.getBoundingClientRect()
  const place = { clientX: (left + right) / 2, clientY: (top + bottom) / 2 }
  const target = range.startContainer.parentElement!
  target.dispatchEvent(new MouseEvent('click', { ...place, bubbles: true, cancelable: true }))
}

/** Every command of the table, in an order in which each finds what it needs. */
const STEPS: { [Name in keyof Commands]: Step<Name> } = {
  getCurrentLocation: { reply: 'onCurrentLocation' },
  getSectionText: { reply: 'onSectionText' },
  nextPage: { reply: 'onRelocated' },
  prevPage: { reply: 'onRelocated' },
  goToHref: { data: 'txt-1', effect: sectionIs(1) },
  goToCfi: { data: WHALE, effect: sectionIs(0) },
  changeStyle: { data: { pageTurnStyle: 'slide' }, reply: 'onStyleApplied' },
  showContent: {},
  closeNote: {},

  markWords: { data: [{ word: 'whale', cfis: [WHALE] }], effect: isMarked },
  clearWordMarks: { effect: not(isMarked) },
  tierIntent: { data: true },
  markTierColors: {
    data: { words: [{ word: 'whale', tier: 3 }], mask: 8 },
    reply: 'tierUnknownTokens',
  },
  tierVariants: {
    // Sends back the `gen` of the latest `tierUnknownTokens`, so `markTierColors` has to stay
    // ahead of this step.
    data: (reader) => ({
      gen: reader.all('tierUnknownTokens').at(-1)!.gen,
      words: [{ word: 'walked', tier: 4 }],
    }),
    effect: inText('.tcl-4'),
  },
  setTierGate: { data: { mask: 24 }, effect: rootSays('data-tier-on', '3 4') },
  setTierTheme: { data: 'sepia', effect: rootSays('data-theme', 'sepia') },
  setWordwise: { data: { on: true, densityMask: 24 }, reply: 'glossRequest' },
  wordGlosses: {
    data: (reader) => ({
      gen: reader.all('glossRequest').at(-1)!.gen,
      words: [{ word: 'whale', gloss: '鲸' }],
    }),
    effect: inText('[data-g="鲸"]'),
  },
  clearTierColors: { effect: rootSays('data-tier-on', '') },

  showLookupHighlight: { data: { cfi: WHALE, color: 'rgba(1, 2, 3, 0.5)' }, effect: isLookedUp },
  hideLookupHighlight: { effect: not(isLookedUp) },
  loadHighlights: { data: [{ cfi: WHALE, color: 'blue' }], effect: isBlue },
  updateHighlightColor: { data: { cfi: WHALE, color: 'rose' }, effect: isRose },
  removeHighlight: { data: { cfi: WHALE }, effect: not(isRose) },
  addHighlight: { data: { cfi: WHALE }, effect: isBlue },
  loadBookmarks: { data: [{ cfi: WHALE }], effect: isBookmarked },
  removeBookmark: { data: { cfi: WHALE }, effect: not(isBookmarked) },
  addBookmark: { data: { cfi: WHALE }, effect: isBookmarked },
  clearNativeSelection: { before: selectText, effect: not(selects) },
  clearSelection: { before: selectText, effect: not(selects) },
  setCardVisible: { data: false },
  setTapLookup: { data: true },

  ttsHere: { reply: 'onTtsSentence' },
  ttsGetSentence: { data: { reqId: 5 }, reply: 'onTtsSentence' },
  ttsCurrentDetail: { reply: 'onTtsSentence' },
  ttsSentenceList: { data: { reqId: 7 }, reply: 'onTtsSentenceList' },
  ttsPrepareNext: { data: { reqId: 8 }, reply: 'onTtsPrepare' },
  ttsNextSentence: { reply: 'onTtsSentence' },
  ttsPrevSentence: { reply: 'onTtsSentence' },
  ttsNextSection: { reply: 'onTtsSentence' },
  ttsPrevSection: { reply: 'onTtsSentence' },
  ttsGoToSection: { data: { sectionIndex: 0 }, reply: 'onTtsSentence' },
  ttsFromCfi: { data: { cfi: WHALE }, reply: 'onTtsSentence' },
  ttsStop: { effect: not(isHearing) },
  ttsHighlightByCfi: {
    // Needs a sentence with a CFI from the steps before. `ttsStop` has just ended the highlight,
    // so seeing one again is the work of this command.
    data: (reader) => ({ cfi: reader.all('onTtsSentence').at(-1)!.cfi! }),
    effect: isHearing,
  },
}

test('the page answers every command and sends every event', async () => {
  const reader = await openInFrame(article, {
    style: { pageTurnStyle: 'scroll' },
    initialScrollTop: 10,
  })
  // The page reports visible text only after resting for 500 ms, and each relocation starts that
  // time anew, so this wait comes before the commands that move the page.
  await reader.next('onLocationReady')
  await reader.next('onVisibleText')
  for (const [name, step] of Object.entries(STEPS) as [keyof Commands, Step<keyof Commands>][]) {
    const { data, reply, effect, before } = step
    // Counted before sending, because the same event may have come earlier: with three
    // `onTtsSentence` messages already there, only a fourth counts as the answer.
    const answers = reply && reader.all(reply).length
    before?.(reader)
    const send = reader.send as (name: string, data: unknown) => void
    if (name === 'nextPage' || name === 'prevPage') await turnPage(reader, name)
    else send(name, typeof data === 'function' ? data(reader) : data)
    if (reply)
      await expect.poll(() => reader.all(reply).length, { message: name }).toBeGreaterThan(answers!)
    if (effect) await expect.poll(() => effect(reader), { message: name }).toBe(true)
    await textAtRest(reader)
  }

  // The first tap on a word selects it, the second on the same word is a plain click. "whale"
  // still carries the highlight and bookmark added in the steps, so a tap there reports an
  // annotation.
  tap(reader, 'slowly')
  await reader.next('onSelectionEnd')
  tap(reader, 'slowly')
  await reader.next('onClick')
  tap(reader, 'whale')
  await reader.next('onAnnotationClick')
  reader.send('goToHref', 'txt-1')
  await expect.poll(() => reader.chapter().index).toBe(1)
  reader.chapter().doc.querySelector<HTMLElement>('[data-nuvik-action]')!.click()
  await reader.next('articleEndJudge')
  // An empty file makes opening fail. This is a separate reader whose messages are not in
  // `reader.messages`, which is why `onError` is added by hand below.
  await startFrame(new Blob([])).next('onError')

  const seen = new Set<string>([...reader.messages.map(({ type }) => type), 'onError'])
  // A name in `MSG` must be a command in `STEPS` or an event seen in this run; a new one that is
  // neither fails the test and is listed by name.
  const missing = Object.values(MSG).filter((name) => !(name in STEPS) && !seen.has(name))
  expect(missing).toEqual([])
})

test('a tapped word is underlined before the app hears of it, but only while taps look words up', async () => {
  const reader = await openInFrame(article)
  const isUnderlined = drawn('rgba(91,156,246,0.95)')
  // Another host may not know how to take the line away.
  tap(reader, 'whale')
  await reader.next('onSelectionEnd')
  expect(isUnderlined(reader)).toBe(false)

  reader.send('setTapLookup', true)
  reader.send('setCardVisible', false)
  // Commands arrive as messages, later than the call that sends them, while the tap below takes
  // effect at once.
  await reader.caughtUp()
  tap(reader, 'slowly')
  // Checked without waiting: the line is drawn during the click itself, while the count of
  // `onSelectionEnd` is still 1 from the first tap.
  expect(isUnderlined(reader)).toBe(true)
  expect(reader.all('onSelectionEnd')).toHaveLength(1)
  await reader.next('onSelectionEnd')
  reader.send('setTapLookup', false)
  reader.send('setCardVisible', false)
  reader.send('hideLookupHighlight')
  // The command to hide the line was sent last, so once the line is gone the two before it have
  // been carried out as well.
  await expect.poll(() => isUnderlined(reader)).toBe(false)
  tap(reader, 'whale')
  await expect.poll(() => reader.all('onSelectionEnd')).toHaveLength(3)
  expect(isUnderlined(reader)).toBe(false)
})

test('only the app can give commands', async () => {
  const reader = await openInFrame(article)
  const { doc } = reader.chapter()
  const stranger = doc.defaultView as Window & typeof globalThis
  const message = { data: { type: 'getCurrentLocation' }, source: stranger }
  // Dispatched by hand so that the source can be set to the chapter's own window instead of the
  // parent.
  reader.window.dispatchEvent(new MessageEvent('message', message))
  reader.send('getSectionText')
  // This command comes after the stranger's, so its answer shows that the stranger's had its turn.
  // The one `onCurrentLocation` belongs to the opening; a second would be an answer to the
  // stranger.
  await reader.next('onSectionText')
  expect(reader.all('onCurrentLocation')).toHaveLength(1)
})
