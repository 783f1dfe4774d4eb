import { SOFT_HYPHEN } from '../shared/text/softHyphens'
import { marksNote } from './reference'

/** A mark whose brackets stand outside its link. */
const HIDDEN_IN_BRACKETS = new RegExp(`[[(]${SOFT_HYPHEN}+[\\])]`, 'g')
/** Without the mark, one of the two spaces around it is enough. */
const HIDDEN_AFTER_SPACE = new RegExp(`\\s${SOFT_HYPHEN}+(?=\\s)`, 'g')
const HIDDEN_AT_START = new RegExp(`^\\s*${SOFT_HYPHEN}+\\s+`)

/** Editions of poems count their lines, and many books carry the pages of the printed one. */
const COUNTER_CLASS = /^(?:l|line|verse|page)[-_]?(?:num|no|number)$/i
const COUNTER_TEXT = /^.{0,10}\d[\])}]?$/

/**
 * The text of an element, letter for letter, with the marks of notes and the numbers of lines and pages
 * turned into soft hyphens: nobody reads "the hill.12" as a part of the sentence.
 */
export function textWithHiddenNoteMarks(element: Element): string {
  const marks = [
    ...Array.from(element.querySelectorAll('a')).filter(marksNote),
    ...Array.from(element.querySelectorAll('span[class]')).filter(countsLinesOrPages),
  ]
  if (!marks.length) return element.textContent
  const walker = element.ownerDocument.createTreeWalker(
    element,
    NodeFilter.SHOW_TEXT | NodeFilter.SHOW_CDATA_SECTION,
  )
  let text = ''
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    text += marks.some((mark) => mark.contains(node)) ? hide(node.data) : node.data
  }
  return [HIDDEN_IN_BRACKETS, HIDDEN_AFTER_SPACE, HIDDEN_AT_START].reduce(
    (shown, hidden) => shown.replace(hidden, hide),
    text,
  )
}

function countsLinesOrPages({ classList, textContent }: Element): boolean {
  return (
    Array.from(classList).some((name) => COUNTER_CLASS.test(name)) &&
    COUNTER_TEXT.test(textContent.trim())
  )
}

const hide = (text: string) => SOFT_HYPHEN.repeat(text.length)
