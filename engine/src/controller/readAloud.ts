import { finishTextPasses } from '../marks/textPasses'
import type { TtsSentence, TtsSentenceInfo } from '../protocol'
import type { TTS } from '../tts'
import { rangeOf } from '../view/navigation'
import { page, shownChapters } from './page'

const LONGEST_LIST = 100_000

/* Each step moves to a sentence, marks it and answers its text, empty when there is none. */

/** Starts at the top of the visible page, and in the chapter that is being read whatever else is on screen. */
export function ttsHere(): string {
  const tts = initTts()
  const { range } = page.view?.lastLocation ?? {}
  const isHere = range?.startContainer.ownerDocument === tts?.doc
  return (isHere && range ? tts?.fromPoint(range) : tts?.start()) ?? ''
}

export async function ttsFromCfi(cfi: string): Promise<string> {
  const tts = initTts()
  try {
    const target = await page.view?.resolveNavigation(cfi)
    if (tts && target && target.index === currentSection()) {
      const { anchor } = target
      const range = rangeOf(tts.doc, typeof anchor === 'function' ? anchor(tts.doc) : anchor)
      const text = range && tts.from(range)
      if (text) return text
    }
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
  while (await turnSection('next')) {
    const text = initTts()?.next(true)
    if (text) return text
  }
  return ''
}

export async function ttsPrevSection(last = false): Promise<string> {
  while (await turnSection('prev')) {
    const tts = initTts()
    const text = last ? tts?.end() : tts?.next(true)
    if (text) return text
  }
  return initTts()?.start() ?? ''
}

export async function ttsGoToSection(sectionIndex: number): Promise<string> {
  try {
    if (currentSection() !== sectionIndex) {
      await page.view?.renderer.goTo({ index: sectionIndex, anchor: 0 })
    }
    // A page turn under way makes the renderer ignore the jump.
    if (currentSection() !== sectionIndex) return ''
    return initTts()?.start() ?? ''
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
    sectionIndex: currentSection() ?? 0,
    sentenceIndex: tts?.index ?? -1,
  }
}

/** All sentences of the chapter; the current one stays. */
export function ttsSentenceList(): TtsSentence[] {
  const fromStart = { offset: Number.NEGATIVE_INFINITY }
  return initTts()?.collectDetails(LONGEST_LIST, fromStart) ?? []
}

export function ttsStop(): void {
  page.view?.initTTS(true)
}

/** The sentences of the chapter being read; they stay the same as long as the chapter does. */
export function initTts(): TTS | null {
  const [chapter] = shownChapters()
  if (!page.view || !chapter) return null
  finishTextPasses(chapter.doc)
  page.view.initTTS()
  return page.view.tts
}

function currentSection(): number | undefined {
  return shownChapters()[0]?.index
}

/** Answers false where the book ends. */
async function turnSection(direction: 'next' | 'prev'): Promise<boolean> {
  const renderer = page.view?.renderer
  const doc = shownChapters()[0]?.doc
  // Where each page is a section, the next page will do.
  if (direction === 'next') await (renderer?.nextSection?.() ?? renderer?.next())
  else await (renderer?.prevSection?.() ?? renderer?.prev())
  const isMoved = shownChapters()[0]?.doc !== doc
  return isMoved && doc !== undefined
}
