import { openChapters, page } from '../controller/page'
import type { Commands, MarkTheme, WordMarkEntry } from '../protocol'
import { addStyleOnce, setRootAttribute } from '../shared/chapterRoot'
import { LatestRequest } from '../shared/latestRequest'
import { findPlace } from '../view/navigation'
import { continuesCapital } from '../word-range'
import { collectTierTargets } from './chapterDocuments'
import { homeOf, type TextMark, textsInPieces, visibleFirst, wrapAcross } from './markedText'
import { type StagedWordMatch, StagedWords } from './stagedWords'
import { rewriteGradually, runInSlices } from './textPasses'
import { WLM_CSS } from './wordMarkStyles'

export const WORD_MARK_STYLE_ID = 'wlm-style'

/**
 * The app clears all marks before it reads the staged words anew. Marks that stay for that moment do not
 * blink at every new chapter.
 */
const CLEARING_DELAY_MS = 150

/** Where a word was saved; not a live range, which the marks would move. */
type SavedPlace = Pick<Range, 'startContainer' | 'startOffset' | 'endContainer' | 'endOffset'>

const requests = new LatestRequest()
let clearing = 0
let shown: { entries: WordMarkEntry[]; theme?: MarkTheme } = { entries: [] }

export function clearWordMarks(): void {
  clearTimeout(clearing)
  clearing = window.setTimeout(() => markAll([]), CLEARING_DELAY_MS)
}

/** Marks the staged words in every chapter there is. Without any words the old marks stay. */
export function applyWordMarks(data: Commands['markWords']): void {
  const { words: entries, theme } = Array.isArray(data) ? { words: data } : data
  if (!entries?.length) return
  clearTimeout(clearing)
  if (theme) setRootAttribute(document, 'data-theme', theme)
  markAll(entries, theme)
}

/** The app sends the words again for each new chapter, but doesn't hear of a note that opens. */
export function markWordsInNote(): void {
  if (shown.entries.length) markAll(shown.entries, shown.theme)
}

export function ensureWordMarkCss(doc: Document): void {
  addStyleOnce(doc, WORD_MARK_STYLE_ID, WLM_CSS)
}

function markAll(entries: WordMarkEntry[], theme?: MarkTheme): void {
  shown = { entries, theme }
  const isLatest = requests.begin()
  const words = new StagedWords(entries)
  const chapters = new Map(openChapters().map(({ doc, index }) => [doc, index]))
  for (const doc of collectTierTargets().documents) {
    ensureWordMarkCss(doc)
    if (theme) setRootAttribute(doc, 'data-theme', theme)
    const index = chapters.get(doc)
    const cfis = index === undefined ? [] : cfisIn(index, entries)
    runInSlices(doc, rewriteGradually(doc, markTexts(doc, words, cfis, isLatest)))
  }
}

function* markTexts(
  doc: Document,
  words: StagedWords,
  cfis: string[],
  isLatest: () => boolean,
): Generator<number> {
  const places = cfis.flatMap((cfi) => savedPlace(doc, cfi) ?? [])
  for (const pieces of visibleFirst(doc, textsInPieces(doc), ([text]) => text!)) {
    if (!isLatest()) return
    yield Number(markText(pieces, words, places))
  }
}

/** Marks that are right already stay, so that none blinks while the reader saves another word. */
function markText(pieces: Text[], words: StagedWords, places: SavedPlace[]): boolean {
  const matches = words.matchesIn(pieces.map(({ data }) => data).join(''))
  if (matches[0]?.start === 0 && continuesCapital(pieces[0]!)) matches.shift()
  const wanted = matches.map((match) => {
    const isHere = places.some((place) => covers(place, pieces, match))
    return { ...match, className: `wlm-${match.level}${isHere ? ' wlm-rec' : ''}` }
  })
  const present = marksIn(pieces)
  const [wantedKeys, presentKeys] = [new Set(wanted.map(keyOf)), new Set(present.map(keyOf))]
  const stale = present.filter((mark) => !wantedKeys.has(keyOf(mark)))
  const missing = wanted.filter((mark) => !presentKeys.has(keyOf(mark)))
  if (!stale.length && !missing.length) return false
  for (const { element } of stale) element.replaceWith(...element.childNodes)
  for (const mark of missing.reverse()) wrapAcross(pieces, mark)
  homeOf(pieces[0]!)?.normalize()
  return true
}

function keyOf({ start, end, className }: TextMark): string {
  return `${start} ${end} ${className}`
}

function marksIn(pieces: Text[]): (TextMark & { element: Element })[] {
  const marks: ReturnType<typeof marksIn> = []
  let start = 0
  for (const { parentElement, length } of pieces) {
    const end = start + length
    const element = parentElement?.closest('[class^="wlm-"]')
    const last = marks.at(-1)
    if (element && element === last?.element) last.end = end
    else if (element) marks.push({ element, start, end, className: element.className })
    start = end
  }
  return marks
}

/** Whether a word found in a text is the very one that was saved. */
function covers(place: SavedPlace, pieces: Text[], { start, end }: StagedWordMatch): boolean {
  return (
    offsetIn(pieces, place.startContainer, place.startOffset) <= start &&
    offsetIn(pieces, place.endContainer, place.endOffset) >= end
  )
}

/** A point in none of the pieces counts as behind them. */
function offsetIn(pieces: Text[], node: Node, offset: number): number {
  const piece = (pieces as Node[]).indexOf(node)
  if (piece < 0) return Number.POSITIVE_INFINITY
  return pieces.slice(0, piece).reduce((length, text) => length + text.length, offset)
}

/** Places in other chapters, most of a long list, are sorted out by the step that names the chapter. */
function cfisIn(index: number, entries: WordMarkEntry[]): string[] {
  const cfis = entries.flatMap(({ cfis }) => (Array.isArray(cfis) ? cfis : []))
  const own = chapterStep(page.view?.getCFI(index) ?? '')
  return cfis.filter((cfi) => cfi && (chapterStep(cfi) ?? own) === own)
}

function chapterStep(cfi: string): string | undefined {
  return /^epubcfi\(\/6\/(\d+)/.exec(cfi)?.[1]
}

/** A place that cannot be found costs the word its capsule, not its dots. */
function savedPlace(doc: Document, cfi: string): SavedPlace | undefined {
  try {
    const { anchor } = page.view?.resolveCFI(cfi) ?? {}
    const range = findPlace(doc, anchor)
    if (!range) return undefined
    const { startContainer, startOffset, endContainer, endOffset } = range
    return { startContainer, startOffset, endContainer, endOffset }
  } catch {
    return undefined
  }
}
