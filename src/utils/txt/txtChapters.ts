/** Every text rule for TXT books: the reader and the analysis get finished chapters from here. */
import { cleanTxtText } from './clean'
import {
  type ChapterHeading,
  findChapterHeadings,
  findContentsRegion,
  type HeadingStyle,
  splitTxtLines,
  type TxtLine,
} from './headings'
import { splitTxtParagraphs, type TxtFoldStyle } from './paragraphs'
import { txtRulesOf } from './rules'
import { TXT_RULE_VERSION, type TxtRuleVersion } from './ruleVersion'

export { decodeBookText } from './decode'

interface TxtParseOptions {
  /** Titles the chapters that have no heading. */
  fallbackTitle?: string
  /** How the chapters that were cut by length are titled. */
  chapterTitle?: 'first-paragraph' | 'book-title'
  foldStyle?: TxtFoldStyle
  ruleVersion?: TxtRuleVersion
}

export interface TxtChapter {
  title: string
  start: number
  end: number
  /** Where the text behind the heading line begins. */
  bodyStart: number
  paragraphs: string[]
  /** The text has no headings, so the chapter was cut by length or is the whole of it. */
  synthetic: boolean
  /** The title is only the beginning of the text, made up for the table of contents. */
  titleIsExcerpt: boolean
}

interface TxtTocEntry {
  label: string
  index: number
  offset: number
}

interface TxtBookStructure {
  text: string
  /** Never empty. */
  chapters: TxtChapter[]
  toc: TxtTocEntry[]
  ruleVersion: TxtRuleVersion
  /** Only the text between the two Project Gutenberg markers was kept. */
  pgStripped: boolean
  /** Diagnostic codes; the user never sees them. */
  warnings: string[]
}

type Rules = Required<TxtParseOptions>

const PSEUDO_CHAPTER_CHARS = 4000
const LARGE_TEXT_CHARS = 8000
const SHORT_TITLE_CHARS = { min: 10, max: 30 }

export function parseTxtBook(source: string, options: TxtParseOptions = {}): TxtBookStructure {
  const rules: Rules = {
    fallbackTitle: options.fallbackTitle?.trim() || 'Untitled',
    chapterTitle: options.chapterTitle ?? 'first-paragraph',
    foldStyle: options.foldStyle ?? 'auto',
    ruleVersion: options.ruleVersion ?? TXT_RULE_VERSION,
  }
  const { text, warnings, pgStripped } = cleanTxtText(source)
  const headings = findBodyHeadings(text, rules, warnings)

  let chapters: TxtChapter[]
  if (headings[0]) {
    chapters = buildHeadingChapters(text, headings, rules)
    if (headings[0].start >= LARGE_TEXT_CHARS) warnings.push('large-front-matter')
  } else if (text.length >= LARGE_TEXT_CHARS) {
    chapters = buildPseudoChapters(text, rules)
    warnings.push(`pseudo-chapters:${chapters.length}`)
  } else {
    chapters = [wholeTextChapter(text, rules)]
  }
  const toc = chapters.map(({ title, start }, index) => ({ label: title, index, offset: start }))
  return { text, chapters, toc, ruleVersion: rules.ruleVersion, pgStripped, warnings }
}

/** The headings outside a printed table of contents. */
function findBodyHeadings(text: string, rules: Rules, warnings: string[]): ChapterHeading[] {
  const lines = splitTxtLines(text)
  const { candidates, style } = findCandidates(lines, rules)
  const region = findContentsRegion(lines, candidates, style)
  warnings.push(region ? `toc-region-excluded:${region.foundBy}` : 'toc-region-undetected')
  if (!region) return candidates
  const headings = candidates.filter(({ start }) => start < region.start || start >= region.end)
  const dropped = candidates.length - headings.length
  if (dropped > 0) warnings.push(`toc-candidates-dropped:${dropped}`)
  return headings
}

/** Numbers in words and Chinese headings only count in a text that has no plainer ones. */
function findCandidates(lines: TxtLine[], { ruleVersion }: Rules) {
  let plainest: { candidates: ChapterHeading[]; style: HeadingStyle } | undefined
  for (const style of txtRulesOf(ruleVersion).headingStyles) {
    const found = { candidates: findChapterHeadings(lines, style), style }
    if (found.candidates.some(({ trimmed }) => style.isNumbered(trimmed))) return found
    plainest ??= found
  }
  return plainest!
}

function buildHeadingChapters(text: string, headings: ChapterHeading[], rules: Rules) {
  const chapters = headings.map((heading, at): TxtChapter => {
    const end = headings[at + 1]?.start ?? text.length
    const bodyStart = Math.min(heading.end + 1, text.length)
    const paragraphs = splitTxtParagraphs(text.slice(bodyStart, end), rules.foldStyle)
    const { trimmed: title, start } = heading
    return { title, start, end, bodyStart, paragraphs, synthetic: false, titleIsExcerpt: false }
  })
  const front = text.slice(0, headings[0]?.start)
  if (front.trim()) chapters.unshift({ ...wholeTextChapter(front, rules), synthetic: false })
  return chapters
}

/** Their offsets count in the text that all paragraphs make when joined by blank lines. */
function buildPseudoChapters(text: string, rules: Rules): TxtChapter[] {
  let next = 0
  return groupByLength(splitTxtParagraphs(text, rules.foldStyle)).map((paragraphs) => {
    const start = next
    const end = start + paragraphs.join('\n\n').length
    next = end + 2
    const titleIsExcerpt = rules.chapterTitle === 'first-paragraph'
    const title = titleIsExcerpt ? shortParagraphTitle(paragraphs[0]!) : rules.fallbackTitle
    return { title, start, end, bodyStart: start, paragraphs, synthetic: true, titleIsExcerpt }
  })
}

function groupByLength(paragraphs: string[]): string[][] {
  const groups: string[][] = []
  let room = 0
  for (const paragraph of paragraphs) {
    if (room <= 0) {
      groups.push([])
      room = PSEUDO_CHAPTER_CHARS
    }
    groups.at(-1)!.push(paragraph)
    room -= paragraph.length
  }
  return groups
}

function shortParagraphTitle(paragraph: string): string {
  const { min, max } = SHORT_TITLE_CHARS
  if (paragraph.length <= max) return paragraph
  const lastSpace = paragraph.lastIndexOf(' ', max - 1)
  return `${paragraph.slice(0, lastSpace > min ? lastSpace : max)}…`
}

function wholeTextChapter(text: string, { fallbackTitle, foldStyle }: Rules): TxtChapter {
  return {
    title: fallbackTitle,
    start: 0,
    end: text.length,
    bodyStart: 0,
    paragraphs: splitTxtParagraphs(text, foldStyle),
    synthetic: true,
    titleIsExcerpt: false,
  }
}
