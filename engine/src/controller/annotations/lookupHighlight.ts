import type { Commands } from '../../protocol'
import { openChapters, page } from '../page'
import { findOnPage } from '../selection/placeOnPage'
import { getContextRoot, sentenceAround } from '../selection/sentence'
import { alongLines } from './alongLines'
import { drawSentence, drawUnderline } from './lookupShape'

/** Taps pass through marks whose keys begin like these. */
const SENTENCE_KEY = 'nuvik-lookup-highlight'
const WORD_KEY = 'nuvik-lookup-word'

/** Marks the sentence that the app is looking up, and the word in it. */
export function showLookupHighlight({ cfi, color }: Commands['showLookupHighlight']): void {
  if (!cfi || !page.view) return
  try {
    const { doc, overlayer, range: word } = findOnPage(page.view, cfi) ?? {}
    if (!doc || !overlayer) return
    hideLookupHighlight()
    if (!word) return
    const paragraph = getContextRoot(word)
    const sentence = sentenceAround(word, paragraph) ?? word
    const drawShape = alongLines(doc, (boxes) => drawSentence(boxes, paragraph, color))
    overlayer.add(SENTENCE_KEY, sentence, drawShape)
    if (!isSentence(word.toString())) {
      overlayer.add(WORD_KEY, word, alongLines(doc, drawUnderline))
    }
  } catch (error) {
    console.warn('[LookupHL] show failed:', error)
  }
}

/** The app answers a tap with the whole highlight, but only once the word has been looked up. */
export function underlineWord(doc: Document, word: Range): void {
  hideLookupHighlight()
  const chapter = openChapters().find((content) => content.doc === doc)
  chapter?.overlayer?.add(WORD_KEY, word, alongLines(doc, drawUnderline))
}

export function hideLookupHighlight(): void {
  for (const { overlayer } of openChapters()) {
    overlayer?.remove(SENTENCE_KEY)
    overlayer?.remove(WORD_KEY)
  }
}

/** A selection of this kind would be underlined from end to end, which the shape already shows. */
function isSentence(text: string): boolean {
  const words = text.trim().split(' ').filter(Boolean).length
  return words > 8 || (words >= 3 && /[.!?…]/.test(text.trim().slice(-2)))
}
