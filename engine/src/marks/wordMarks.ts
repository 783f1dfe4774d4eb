import { page, shownChapters } from '../controller/page'
import type { Commands, WordMarkEntry } from '../protocol'
import { addStyleOnce, setRootAttribute } from '../shared/chapterRoot'
import { collectTierTargets } from './chapterDocuments'
import { domRevision, unwrapKeepChildren } from './domRevision'
import { markableTexts, wrapParts } from './markedText'
import { SavedWords } from './savedWords'
import { rewriteGradually, runInSlices } from './textPasses'
import { WLM_CSS } from './wordMarkStyles'

export const WORD_MARK_STYLE_ID = 'wlm-style'

/**
 * The app clears all marks before it reads the saved words anew. Marks that stay for that moment do not
 * blink at every new chapter.
 */
const CLEARING_DELAY_MS = 150

/** A part of a text in which a word was saved. */
interface SavedPlace {
  text: Node
  start: number
  end: number
}

/** By chapter, what its marks were made from; marks that would come out the same are left alone. */
const markedWith = new WeakMap<Document, string>()
let clearing = 0

export function clearWordMarks(): void {
  clearTimeout(clearing)
  clearing = window.setTimeout(() => runInSlices(clearAll()), CLEARING_DELAY_MS)
}

/** Marks the saved words in every chapter there is. Without any words the old marks stay. */
export function applyWordMarks(data: Commands['markWords']): void {
  const { words: entries, theme } = Array.isArray(data) ? { words: data } : data
  if (!entries?.length) return
  clearTimeout(clearing)
  if (theme) setRootAttribute(document, 'data-theme', theme)
  runInSlices(markAll(entries, theme))
}

export function ensureWordMarkCss(doc: Document): void {
  addStyleOnce(doc, WORD_MARK_STYLE_ID, WLM_CSS)
}

function* clearAll(): Generator<unknown, void> {
  for (const doc of collectTierTargets().documents) yield* rewriteGradually(doc, clear(doc))
}

function* markAll(entries: WordMarkEntry[], theme?: string): Generator<unknown, void> {
  const words = new SavedWords(entries)
  const chapters = new Map(shownChapters().map(({ doc, index }) => [doc, index]))
  for (const doc of collectTierTargets().documents) {
    ensureWordMarkCss(doc)
    if (theme) setRootAttribute(doc, 'data-theme', theme)
    const index = chapters.get(doc)
    const source = JSON.stringify([index, entries])
    if (markedWith.get(doc) === source + domRevision(doc)) continue
    yield* rewriteGradually(
      doc,
      mark(doc, words, index === undefined ? [] : cfisIn(index, entries)),
    )
    markedWith.set(doc, source + domRevision(doc))
  }
}

function* clear(doc: Document): Generator<number> {
  for (const span of doc.body.querySelectorAll('[class^="wlm-"]')) {
    unwrapKeepChildren(span)
    yield 1
  }
}

function* mark(doc: Document, words: SavedWords, cfis: string[]): Generator<number> {
  yield* clear(doc)
  const places = cfis.flatMap((cfi) => savedPlace(doc, cfi) ?? [])
  for (const text of markableTexts(doc, 'wlm-')) {
    const matches = text.isConnected ? words.matchesIn(text.data) : []
    if (matches.length) {
      const marks = matches.map(({ start, end, level }) => {
        const isHere = places.some((at) => at.text === text && at.start <= start && at.end >= end)
        return { start, end, className: isHere ? `wlm-${level} wlm-rec` : `wlm-${level}` }
      })
      wrapParts(text, marks)
    }
    yield matches.length && 1
  }
}

/** Places in other chapters, most of a long list, are sorted out by the first step of their CFI. */
function cfisIn(index: number, entries: WordMarkEntry[]): string[] {
  const cfis = entries.flatMap(({ cfis }) => (Array.isArray(cfis) ? cfis : []))
  return cfis.filter((cfi) => {
    const [, step] = /^epubcfi\(\/6\/(\d+)/.exec(cfi) ?? []
    return cfi && (!step || Math.floor(Number(step) / 2) - 1 === index)
  })
}

/** A place that cannot be found costs the word its capsule, not its dots. */
function savedPlace(doc: Document, cfi: string): SavedPlace | undefined {
  try {
    const { anchor } = page.view?.resolveCFI(cfi) ?? {}
    const range = typeof anchor === 'function' ? anchor(doc) : anchor
    if (typeof range !== 'object' || !range || !('startContainer' in range)) return undefined
    const { startContainer: text, startOffset: start, endContainer, endOffset } = range
    return { text, start, end: endContainer === text ? endOffset : Number.POSITIVE_INFINITY }
  } catch {
    return undefined
  }
}
