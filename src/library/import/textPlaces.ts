import { buildRange } from '../../../engine/src/epubcfi'
import { safeCollapseCfi } from '../../reader/cfi'
import { findPassage } from '../../utils/text/findPassage'
import type { TxtChapter } from '../../utils/txt/txtChapters'

/** A line as the reader shows it. A heading of the text is one, a made-up title is none. */
interface TextLine {
  section: number
  /** Counted among the chapter's elements, the first of which is its title. */
  element: number
  chapterTitle: string
  text: string
  /** How many letters of the whole text come before it. */
  start: number
}

interface TextPoint {
  line: TextLine
  offset: number
}

type TextRange = [start: TextPoint, end: TextPoint]

interface MovedPlace extends Pick<TextLine, 'section' | 'chapterTitle'> {
  cfi: string
  /** Of the line in which it begins. */
  lineCfi: string
}

/** Undefined for a position or a range that names no place in a text. */
export type MovePlace = (cfi: string) => MovedPlace | undefined

const POINT = /^epubcfi\(\/6\/(\d+)(?:!\/4(?:\/(\d+)(?:\/1:(\d+))?)?)?/

/** Other letters for the marks in a line put a place in it off by no more than this. */
const MAX_DRIFT = 40

/** Leads from the places in one reading of a text to the same ones in another. */
export function createPlaceMover(from: TxtChapter[], to: TxtChapter[]): MovePlace {
  const [former, lines] = [linesOf(from), linesOf(to)]
  const move = (point: TextPoint) =>
    former.length === lines.length
      ? moveInLine(point, lines[former.indexOf(point.line)]!)
      : moveInText(point, former, lines)

  return (cfi) => {
    const edges = [safeCollapseCfi(cfi), safeCollapseCfi(cfi, true)]
    const [start, end] = edges.map((edge) => findPoint(edge, former))
    if (!start || !end || lines.length === 0) return undefined
    const [first, last] = [move(start), move(end)]
    const { section, chapterTitle } = first.line
    const moved = { section, chapterTitle, lineCfi: cfiOf(first.line) }
    if (edges[0] === edges[1]) {
      const isLine = first.offset === 0 && !cfi.includes(':')
      return { ...moved, cfi: isLine ? moved.lineCfi : cfiOf(first.line, first.offset) }
    }
    const range = findWords([start, end], [first, last]) ?? [
      first,
      endInSection(first, last, lines),
    ]
    const [from, to] = range.map(({ line, offset }) => cfiOf(line, offset))
    return { ...moved, cfi: buildRange(from!, to!) }
  }
}

function linesOf(chapters: TxtChapter[]): TextLine[] {
  let letters = 0
  return chapters.flatMap(({ title, start, bodyStart, paragraphs }, section) => {
    const elements = [title, ...paragraphs].map((text, element) => ({ element, text }))
    return (bodyStart > start ? elements : elements.slice(1)).map(({ element, text }) => {
      const line = { section, element, chapterTitle: title, text, start: letters }
      // Where lines are joined, a space stands between them.
      letters += text.length + 1
      return line
    })
  })
}

/** A place outside the lines counts as the start of the next one. */
function findPoint(cfi: string | null, lines: TextLine[]): TextPoint | undefined {
  const steps = POINT.exec(cfi ?? '')
  if (!steps) return undefined
  const [, spineStep, step = 2, offset = 0] = steps
  const [section, element] = [Number(spineStep) / 2 - 1, Number(step) / 2 - 1]
  const isReached = (line: TextLine) =>
    line.section > section || (line.section === section && line.element >= element)
  const line = lines.find(isReached) ?? lines.at(-1)
  if (!line) return undefined
  const isInLine = line.section === section && line.element === element
  return { line, offset: isInLine ? Math.min(Number(offset), line.text.length) : 0 }
}

function moveInLine({ line, offset }: TextPoint, target: TextLine): TextPoint {
  const scale = target.text.length / Math.max(line.text.length, 1)
  return { line: target, offset: Math.round(offset * scale) }
}

/** For lines that were joined otherwise. */
function moveInText({ line, offset }: TextPoint, from: TextLine[], to: TextLine[]): TextPoint {
  const [length, newLength] = [from, to].map((lines) => {
    const { start, text } = lines.at(-1)!
    return start + text.length
  })
  const letters = Math.round(((line.start + offset) * newLength!) / Math.max(length!, 1))
  const target = to.findLast(({ start }) => start <= letters)!
  return { line: target, offset: Math.min(letters - target.start, target.text.length) }
}

/** The words of a range themselves, where other letters for the marks around them put it off. */
function findWords(from: TextRange, to: TextRange): TextRange | undefined {
  const [start, end] = to
  const words = textIn(from)
  if (!words || textIn(to) === words) return undefined
  const nearby = { start: start.offset - MAX_DRIFT, end: end.offset + MAX_DRIFT }
  const found = findPassage(start.line.text, words, nearby)
  return (
    found && [
      { ...start, offset: found.start },
      { ...end, offset: found.end },
    ]
  )
}

/** Undefined for a range over several lines. */
function textIn([start, end]: TextRange): string | undefined {
  return start.line === end.line ? start.line.text.slice(start.offset, end.offset) : undefined
}

/** A range lies in one section, so it ends with that of its start. */
function endInSection(start: TextPoint, end: TextPoint, lines: TextLine[]): TextPoint {
  const { section } = start.line
  if (end.line.section === section) return end
  const line = lines.findLast((other) => other.section === section)!
  return { line, offset: line.text.length }
}

function cfiOf({ section, element }: TextLine, offset?: number): string {
  const inLine = offset === undefined ? '' : `/1:${offset}`
  return `epubcfi(/6/${2 * section + 2}!/4/${2 * element + 2}${inLine})`
}
