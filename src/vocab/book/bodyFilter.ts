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
  /** Of further entries that lead into the section: one file can hold several chapters. */
  laterLabels?: string[]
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
const NAMED_TAIL_MAX_SHARE = 0.25
const GUESSED_TAIL_MAX_SHARE = 0.1
const TAIL_STOP_MIN_WORDS = 400
const LABELLED_TAIL_MAX_WORDS = 1500
const OPENING_LENGTH = 120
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
    markTail(candidates, total)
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
    const { words } = section
    const opening = openingOf(section.text)
    const isContents = words <= CONTENTS_MAX_WORDS && isContentsOpening(opening)
    const hasListSize = words >= STAR_LIST_WORDS.min && words < STAR_LIST_WORDS.below
    const opensAsMatter = !section.laterLabels?.length && (isContents || isNotesOpening(opening))
    if (opensAsMatter || isNamed(section, isMatterLabel)) drop(section, 'strong')
    else if (hasListSize && isStarSeparatedList(opening)) section.reason = 'star'
  }
}

/** An introduction is an editor's only in a book that has other front matter too. */
function markAuthorPagesAndIntroduction(candidates: Candidate[], creators: string[]): void {
  const hasFrontMatter = candidates.some(({ label, laterLabels = [] }) =>
    [label, ...laterLabels].some((entry) => FRONT_MATTER_HINT_RE.test(entry)),
  )
  const authors = creators
    .map(normalizeLabelKey)
    .filter((key) => key.length >= MIN_AUTHOR_KEY_LENGTH && key !== 'unknown')
  for (const section of candidates.filter(({ reason }) => !reason)) {
    const isAuthorPage = isNamed(section, (label) => {
      const key = normalizeLabelKey(label)
      return authors.some((author) => key.includes(author))
    })
    const isIntroduction = isNamed(section, (label) => /^introduction\b/i.test(label))
    if (isAuthorPage) drop(section, 'author')
    else if (hasFrontMatter && isIntroduction) drop(section, 'intro')
  }
}

function markFromAuthorAnchor(candidates: Candidate[], total: number): void {
  const anchor = candidates.findIndex((section) =>
    isNamed(section, (label) => AUTHOR_ANCHOR_LABEL_RE.test(label)),
  )
  const tail = anchor < 0 ? [] : candidates.slice(anchor)
  if (wordsOf(tail) >= total * NAMED_TAIL_MAX_SHARE) return
  for (const section of tail) drop(section, 'anchor')
}

/** Whatever follows the last section that looks like a chapter, while that is little. */
function markTail(candidates: Candidate[], total: number): void {
  const left = candidates.filter(({ reason }) => !reason)
  const isTailLabel = (label: string) => TAIL_SECTION_LABEL_RE.test(label)
  const lastChapter = left.findLastIndex(
    (section) => section.isProtected || (!isTailLabel(section.label) && looksLikeChapter(section)),
  )
  // A book may have nothing but short chapters with titles of their own.
  const lastOther = left.findLastIndex((section) => !isNamed(section, isTailLabel))
  const tail = [lastChapter, lastOther]
    .map((last) => left.slice(last + 1))
    .find((sections) => {
      const guessed = sections.filter((section) => !isNamed(section, isTailLabel))
      return (
        wordsOf(sections) < total * NAMED_TAIL_MAX_SHARE &&
        wordsOf(guessed) < total * GUESSED_TAIL_MAX_SHARE
      )
    })
  for (const section of tail ?? []) section.reason = 'tail'
}

function looksLikeChapter(section: Candidate): boolean {
  const { label, laterLabels = [], words } = section
  return (
    [label, ...laterLabels].some(isChapterLabel) ||
    (label !== '' && words > LABELLED_TAIL_MAX_WORDS) ||
    (words >= TAIL_STOP_MIN_WORDS && !isNamed(section, isMatterLabel))
  )
}

/** Several chapters can stand in one section, so a single entry's label does not speak for it. */
function isNamed({ label, laterLabels = [] }: BookSection, test: (label: string) => boolean) {
  return test(label) && laterLabels.every(test)
}

function wordsOf(sections: Candidate[]): number {
  return sum(sections.map(({ words }) => words))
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
