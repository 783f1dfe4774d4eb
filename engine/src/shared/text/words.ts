import { characterPastSoftHyphens, withoutSoftHyphens } from './softHyphens'

/** An apostrophe, in either of its forms, that holds a word together; the typographic one also ends quotations. */
const JOINING_APOSTROPHE = /\p{LC}['’]\p{LC}/u

export function hasJoiningApostrophe(text: string): boolean {
  return JOINING_APOSTROPHE.test(text)
}

/** Keyboards and dictionaries have the straight apostrophe, books the other. All letters stay in their places. */
function foldApostrophes(text: string): string {
  return text.replaceAll('’', "'")
}

/** The form in which words of the app and of a text are compared. */
export function wordKey(word: unknown): string {
  return foldApostrophes(withoutSoftHyphens(String(word ?? '')))
    .trim()
    .toLowerCase()
}

/** Chinese and Japanese put no space around an English word, so their characters end it. */
export const CHINESE_CHARACTER = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u
export const WORD_CHARACTER = new RegExp(
  `(?!${CHINESE_CHARACTER.source})[\\p{L}\\p{M}\\p{Nd}_]`,
  'u',
)

/** Whether a part of a text is cut out of a longer word. "Whale" in "whale's" is a word of its own. */
export function touchesWord(text: string, start: number, end: number): boolean {
  return (
    WORD_CHARACTER.test(characterPastSoftHyphens(text, start - 1, -1)) ||
    WORD_CHARACTER.test(characterPastSoftHyphens(text, end, 1)) ||
    isCutFromContraction(text, start, end)
  )
}

/** "Haven" in "haven't" and "re" in "they're" only look like words. */
function isCutFromContraction(text: string, start: number, end: number): boolean {
  // Asked for every coloured word of a chapter, so most answers must come fast.
  if (!/['’]/.test(text.charAt(start - 1) + text.charAt(end))) return false
  const before = text.slice(Math.max(0, start - 2), start)
  if (/^\p{LC}['’]$/u.test(before) || /^n['’]t(?!\p{L})/iu.test(text.slice(end - 1, end + 3)))
    return true
  // The word in front of an ending can be in a mark already, which leaves the text to begin here.
  return /^['’]$/.test(before) && /^(?:s|t|d|m|ll|re|ve)$/i.test(text.slice(start, end))
}
