import { finishTextPasses } from '../marks/textPasses'
import { wait } from '../paginator/animation'
import type { TtsSentence, TtsSentenceInfo } from '../protocol'
import type { RendererContent } from '../shared/renderer'
import type { TTS } from '../tts'
import { findPlace } from '../view/navigation'
import { jumps } from './navigation'
import { page, shownChapters } from './page'

const LONGEST_LIST = 100_000
const PAGE_TURN_MS = 500
const JUMP_ATTEMPTS = 2

/* Each function moves to a sentence, marks it and returns its text, empty when there is none. */

/**
 * Starts at the top of the visible page, in the chapter that is being read even if others are on
 * screen.
 */
export function ttsHere(): string {
  const tts = initTts(chapterToStartIn())
  const { range, scrollTop } = page.view?.lastLocation ?? {}
  // Scrolled text is read some lines below the top of the screen, but where it begins nothing is above them.
  const isAtStart = scrollTop !== undefined && scrollTop <= 0
  const isHere = !isAtStart && range?.startContainer.ownerDocument === tts?.doc
  return (isHere && range ? tts?.fromPoint(range) : tts?.start()) ?? ''
}

export async function ttsFromCfi(cfi: string): Promise<string> {
  try {
    const { index, anchor } = (await page.view?.resolveNavigation(cfi)) ?? {}
    const chapter = shownChapters().find((chapter) => chapter.index === index)
    const tts = chapter && initTts(chapter)
    const range = tts && findPlace(tts.doc, anchor)
    // The range of a sentence begins where the sentence before it ends, which is not meant.
    const text = range && (range.collapsed ? tts.from(range) : tts.fromPoint(range))
    if (text) return text
  } catch (error) {
    console.warn('[TTS] place not found:', error)
  }
  return ttsHere()
}

export async function ttsNext(): Promise<string> {
  return initTts()?.next(true) ?? ttsNextSection()
}

/** Stays on the first sentence of the book. */
export async function ttsPrev(): Promise<string> {
  return initTts()?.prev(true) ?? ttsPrevSection(true)
}

/** Begins the next chapter that has anything to read. */
export async function ttsNextSection(): Promise<string> {
  return readBeside(1, (tts) => tts.next(true))
}

export async function ttsPrevSection(last = false): Promise<string> {
  const section = ttsSectionIndex()
  const text = await readBeside(-1, (tts) => (last ? tts.end() : tts.next(true)))
  // There may have been a cover in front of the book's first sentence.
  return text || ttsGoToSection(section)
}

export async function ttsGoToSection(sectionIndex: number): Promise<string> {
  try {
    // Gliding to a scrolled neighbour would overrun the move to a saved sentence, which follows at once.
    if (shownChapters()[0]?.index !== sectionIndex) {
      await page.view?.renderer.goTo({ index: sectionIndex, anchor: 0 })
    }
    const chapter = await showSection(sectionIndex)
    return (chapter && initTts(chapter)?.start()) ?? ''
  } catch (error) {
    console.warn('[TTS] goToSection failed', error)
    return ''
  }
}

/** The text of the next sentence, which does not become current. */
export function ttsPrepare(): string | undefined {
  return page.view?.tts?.prepare()
}

export function ttsHighlightByCfi(cfi: string): TtsSentence | null {
  return initTts()?.highlightCfi(cfi) ?? null
}

/** Also marks the sentence and brings it into view. */
export function ttsCurrentInfo(): TtsSentenceInfo {
  const tts = initTts()
  const sentence = tts?.currentDetail()
  if (sentence?.cfi) tts?.highlightCfi(sentence.cfi)
  return {
    text: sentence?.text ?? '',
    cfi: sentence?.cfi ?? null,
    sectionIndex: ttsSectionIndex(),
    sentenceIndex: tts?.index ?? -1,
  }
}

/** All sentences of the chapter; the current one stays. */
export function ttsSentenceList(): TtsSentence[] {
  const fromStart = { offset: Number.NEGATIVE_INFINITY }
  return initTts()?.collectDetails(LONGEST_LIST, fromStart) ?? []
}

export function ttsStop(): void {
  isStillHere = undefined
  page.view?.initTTS(true)
}

/** The sentences of the chapter being read; they stay the same as long as the chapter does. */
export function initTts(chapter = spokenChapter()): TTS | null {
  const { view } = page
  if (!view || !chapter) return null
  finishTextPasses(chapter.doc)
  if (!isStillHere || view.tts?.doc !== chapter.doc) isStillHere = jumps.current()
  view.initTTS(false, chapter.doc)
  return view.tts
}

/** The section that is read aloud; the first before there is any. */
export function ttsSectionIndex(): number {
  return spokenChapter()?.index ?? 0
}

/**
 * Returns false once the user has jumped to another place, where reading aloud then goes on.
 * Missing after a stop.
 */
let isStillHere: (() => boolean) | undefined

/** In scrolled text, a chapter of a few lines is not the current one while it is read. */
function spokenChapter(): RendererContent | undefined {
  const chapters = shownChapters()
  const spoken = chapters.find(({ doc }) => doc === page.view?.tts?.doc)
  return spoken && isStillHere?.() ? spoken : chapters[0]
}

/** Scrolled text that cannot go further up has short chapters in full view above the current one. */
function chapterToStartIn(): RendererContent | undefined {
  const chapters = shownChapters()
  const renderer = page.view?.renderer
  const isAtTop = renderer?.scrolled && Math.abs(renderer.start ?? 0) < 1
  return (isAtTop ? chapters.toSorted((a, b) => (a.index ?? 0) - (b.index ?? 0)) : chapters)[0]
}

/** Goes through the chapters in one direction until there is a text in one. */
async function readBeside(step: 1 | -1, begin: (tts: TTS) => string | undefined): Promise<string> {
  const sections = page.view?.book?.sections ?? []
  for (let index = ttsSectionIndex() + step; sections[index]; index += step) {
    if (sections[index]?.linear === 'no') continue
    try {
      const chapter = await showSection(index)
      if (isEmpty(index)) continue
      if (!chapter) return ''
      const tts = initTts(chapter)
      const text = tts && begin(tts)
      if (text) return text
    } catch (error) {
      console.warn('[TTS] chapter passed over:', error)
    }
  }
  return ''
}

/** Resolves to undefined when the renderer does not go there. */
async function showSection(index: number): Promise<RendererContent | undefined> {
  const find = () => shownChapters().find((chapter) => chapter.index === index)
  for (let attempt = 0; attempt < JUMP_ATTEMPTS && !find() && !isEmpty(index); attempt++) {
    // A page turn under way makes the renderer ignore the jump.
    if (attempt) await wait(PAGE_TURN_MS)
    await page.view?.renderer.goTo({ index, anchor: 0 })
  }
  return find()
}

function isEmpty(index: number): boolean {
  return page.view?.renderer.isEmptySection?.(index) ?? false
}
