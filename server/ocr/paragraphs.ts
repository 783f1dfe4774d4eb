import type { PdfPage } from './readPdf'

/** What the text layer has in place of a hyphen at a line's end, and of that line break. */
const LINE_END_HYPHEN = '\uFFFE'
const SENTENCE_END = /[.!?:…。！？]["'”’)\]]*$/
/** Dots that lead to a page number fill the line, yet each entry stands alone. */
const CONTENTS_ENTRY = /(?:\. ?){4}\s*\d+$/

/** Shares of a full line: below the first, a sentence's end ends the paragraph; below the second, anything does. */
const SHORT_LINE = 0.85
const VERY_SHORT_LINE = 0.5

/** A page with one paragraph a line and a blank line between them. */
export function rebuildParagraphs({ text, confidence }: PdfPage): string {
  // Recognition finds the paragraphs itself; a text layer has only lines.
  const paragraphs = confidence === undefined ? splitAtShortLines(text) : text.split(/\n\s*\n/)
  return paragraphs.map(joinLines).filter(Boolean).join('\n\n')
}

function splitAtShortLines(text: string): string[] {
  const lines = text
    .replaceAll(LINE_END_HYPHEN, `${LINE_END_HYPHEN}\n`)
    .split(/\r?\n/)
    .map((line) => line.trim())
  const lengths = lines.map(({ length }) => length).sort((a, b) => a - b)
  const fullLength = lengths[Math.floor(lengths.length * 0.8)] ?? 0
  const endsParagraph = (line: string) =>
    CONTENTS_ENTRY.test(line) ||
    (!line.endsWith(LINE_END_HYPHEN) &&
      line.length < fullLength * (SENTENCE_END.test(line) ? SHORT_LINE : VERY_SHORT_LINE))
  return lines
    .map((line) => (endsParagraph(line) ? `${line}\n\n` : `${line}\n`))
    .join('')
    .split(/\n{2,}/)
}

function joinLines(paragraph: string): string {
  return paragraph
    .replace(/\uFFFE\n?|(?<=[a-z])-\n(?=[a-z])|(?<=\p{Script=Han})\n(?=\p{Script=Han})/gu, '')
    .replace(/\s+/g, ' ')
    .trim()
}
