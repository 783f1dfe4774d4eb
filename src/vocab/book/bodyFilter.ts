import { sum } from '../numbers'
import {
  AUTHOR_ANCHOR_LABEL_RE,
  FRONT_MATTER_HINT_RE,
  isChapterLabel,
  isContentsOpening,
  isMatterLabel,
  isNotesOpening,
  isStarSeparatedList,
  TAIL_SECTION_LABEL_RE,
} from './matterPatterns'
import { countLatinWordTokens } from './wordTokens'

export interface BookSection {
  href: string
  /** From the table of contents; empty for a section that it doesn't list. */
  label: string
  text: string
}

type DropReason = 'strong' | 'star' | 'author' | 'intro' | 'anchor' | 'tail'

export interface BodyFilterResult {
  kept: BookSection[]
  dropped: { href: string; label: string; words: number; reason: DropReason }[]
  /** For every section given, 0 for a dropped one. */
  sectionWords: number[]
}

interface Candidate extends BookSection {
  words: number
  /** Holds so much of the book that it is the body, whatever it is called. */
  isProtected: boolean
  reason?: DropReason
}

const PROTECTED_SECTION_WORD_SHARE = 0.4
const CONTENTS_MAX_WORDS = 800
const STAR_LIST_WORDS = { min: 10, below: 400 }
const ANCHOR_TAIL_MAX_SHARE = 0.25
const TAIL_STOP_MIN_WORDS = 400
const LABELLED_TAIL_MAX_WORDS = 1500
const OPENING_LENGTH = 120
const HINT_LENGTH = 72
const MIN_AUTHOR_KEY_LENGTH = 5

/** Separates the story from covers, contents, prefaces, notes, exercises and author pages. */
export function filterBodySections(
  sections: BookSection[],
  creators: string[] = [],
): BodyFilterResult {
  const counts = sections.map(({ text }) => countLatinWordTokens(text))
  const total = sum(counts)
  const candidates = sections.map((section, i): Candidate => {
    const words = counts[i]!
    return { ...section, words, isProtected: words > total * PROTECTED_SECTION_WORD_SHARE }
  })
  if (total > 0) {
    markMatter(candidates)
    markAuthorPagesAndIntroduction(candidates, creators)
    markFromAuthorAnchor(candidates, total)
    markTail(candidates)
  }
  return {
    kept: sections.filter((_, i) => !candidates[i]!.reason),
    dropped: candidates.flatMap(({ href, label, words, reason }) =>
      reason ? [{ href, label, words, reason }] : [],
    ),
    sectionWords: candidates.map(({ words, reason }) => (reason ? 0 : words)),
  }
}

function markMatter(candidates: Candidate[]): void {
  for (const section of candidates) {
    const { words, label } = section
    const opening = openingOf(section.text)
    const isContents = words <= CONTENTS_MAX_WORDS && isContentsOpening(opening)
    const hasListSize = words >= STAR_LIST_WORDS.min && words < STAR_LIST_WORDS.below
    if (isContents || isMatterLabel(label) || isNotesOpening(opening)) drop(section, 'strong')
    else if (hasListSize && isStarSeparatedList(opening)) section.reason = 'star'
  }
}

/** An introduction is an editor's only in a book that has other front matter too. */
function markAuthorPagesAndIntroduction(candidates: Candidate[], creators: string[]): void {
  const hasFrontMatter = candidates.some(({ label, text }) =>
    FRONT_MATTER_HINT_RE.test(`${label} ${text.slice(0, HINT_LENGTH)}`),
  )
  const authors = creators
    .map(normalizeLabelKey)
    .filter((key) => key.length >= MIN_AUTHOR_KEY_LENGTH && key !== 'unknown')
  for (const section of candidates.filter(({ reason }) => !reason)) {
    const key = normalizeLabelKey(section.label)
    if (authors.some((author) => key.includes(author))) drop(section, 'author')
    else if (hasFrontMatter && /^introduction\b/i.test(section.label)) drop(section, 'intro')
  }
}

function markFromAuthorAnchor(candidates: Candidate[], total: number): void {
  const anchor = candidates.findIndex(({ label }) => AUTHOR_ANCHOR_LABEL_RE.test(label))
  const tail = anchor < 0 ? [] : candidates.slice(anchor)
  if (sum(tail.map(({ words }) => words)) >= total * ANCHOR_TAIL_MAX_SHARE) return
  for (const section of tail) drop(section, 'anchor')
}

/** Whatever follows the last section that looks like a chapter. */
function markTail(candidates: Candidate[]): void {
  const left = candidates.filter(({ reason }) => !reason)
  const hasTailLabel = ({ label }: Candidate) => TAIL_SECTION_LABEL_RE.test(label)
  let end = left.findLastIndex(
    (section) => section.isProtected || (!hasTailLabel(section) && looksLikeChapter(section)),
  )
  // A graded reader may have nothing but short chapters with titles of their own.
  if (end < 0) end = left.findLastIndex((section) => !hasTailLabel(section))
  for (const section of left.slice(end + 1)) section.reason = 'tail'
}

function looksLikeChapter({ label, words }: Candidate): boolean {
  return (
    isChapterLabel(label) ||
    (label !== '' && words > LABELLED_TAIL_MAX_WORDS) ||
    (words >= TAIL_STOP_MIN_WORDS && !isMatterLabel(label))
  )
}

function drop(section: Candidate, reason: DropReason): void {
  if (!section.isProtected) section.reason = reason
}

function openingOf(text: string): string {
  // So many words are sure to fill it, and the rest of a long chapter need not be touched.
  return text.trim().split(/\s+/, OPENING_LENGTH).join(' ').slice(0, OPENING_LENGTH)
}

function normalizeLabelKey(label: string): string {
  return label
    .toLowerCase()
    .replace(/[^a-z]+/g, ' ')
    .trim()
}
