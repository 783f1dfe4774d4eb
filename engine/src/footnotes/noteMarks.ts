import { SOFT_HYPHEN } from '../shared/text/softHyphens'
import { marksNote } from './reference'

/** A mark whose brackets stand outside its link. */
const HIDDEN_IN_BRACKETS = new RegExp(`[[(]${SOFT_HYPHEN}+[\\])]`, 'g')
/** Without the mark, one of the two spaces around it is enough. */
const HIDDEN_AFTER_SPACE = new RegExp(`\\s${SOFT_HYPHEN}+(?=\\s)`, 'g')

/**
 * The text of an element, letter for letter, with the marks of notes turned into soft hyphens: nobody
 * reads "the hill.12" as a part of the sentence.
 */
export function textWithHiddenNoteMarks(element: Element): string {
  const marks = new Set(Array.from(element.querySelectorAll('a')).filter(marksNote))
  if (!marks.size) return element.textContent
  const walker = element.ownerDocument.createTreeWalker(
    element,
    NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION,
  )
  let text = ''
  while (walker.nextNode()) {
    const { data, parentElement } = walker.currentNode as Text
    const link = parentElement?.closest('a')
    text += link && marks.has(link) ? hide(data) : data
  }
  return text.replace(HIDDEN_IN_BRACKETS, hide).replace(HIDDEN_AFTER_SPACE, hide)
}

const hide = (text: string) => SOFT_HYPHEN.repeat(text.length)
