/*
 * Runs whole texts through `parseTxtBook` and checks the titles, paragraphs, contents entries and
 * warnings that come out. Text above the first heading forms a chapter under the fallback title,
 * which is why "Book" leads many expected lists. Some cases repeat a text under an older rule
 * version, whose result has to stay as it was.
 */
import { expect, test } from 'vitest'
import type { TxtRuleVersion } from '../ruleVersion'
import { parseTxtBook } from '../txtChapters'

const PROSE = 'It was the best of times, it was the worst of times, it was the age of wisdom.'
/**
 * The spaces around the fallback title check that it is trimmed.
 */
const titlesOf = (text: string, ruleVersion?: TxtRuleVersion) =>
  parseTxtBook(text, { fallbackTitle: ' Book ', ruleVersion }).chapters.map(({ title }) => title)

// The last two cases sit on either side of a limit: 7,999 characters stay one chapter under the
// fallback title, while 8,000 are cut by length and titled with an excerpt.
test.each([
  ['a heading needs a blank line above', 'Intro\nCHAPTER I\nText', ['Book']],
  [
    'the whole line is the title',
    'Intro\n\nChapter 12. The Storm\nText',
    ['Book', 'Chapter 12. The Storm'],
  ],
  ['numeral letters do', 'Part mid\r\rEpilogue.\r\nText', ['Part mid', 'Epilogue.']],
  [
    'entries with dot leaders stay in the front matter',
    `Chapter 1 .... 3\n\nChapter 2 .... 9\n\nChapter 1\n\n${PROSE}`,
    ['Book', 'Chapter 1'],
  ],
  [
    'a printed contents list ends also where chapters have subtitles',
    `CONTENTS\n\nChapter 1\nA Storm\n\nChapter 2\nA Calm\n\nChapter 1\n\nA Storm\n\n${PROSE}\n\nChapter 2\nA Calm\n${PROSE}`,
    ['Book', 'Chapter 1', 'Chapter 2'],
  ],
  [
    'long entries of a printed contents list are no running text',
    `CONTENTS\n\nChapter 1. The Night\nChapter 2. ${'The Morning '.repeat(4)}\n\nChapter 1. The Night\n\n${PROSE}`,
    ['Book', 'Chapter 1. The Night'],
  ],
  ['a short text is one chapter', 'x'.repeat(7999), ['Book']],
  ['one long word is cut hard', 'x'.repeat(8000), [`${'x'.repeat(30)}…`]],
])('%s', (_, text, titles) => {
  expect(titlesOf(text)).toEqual(titles)
})

// The Chinese sample holds a sentence that begins like a heading, "第一章里他写道", and it has to stay
// running text.
test.each([
  [
    'numbers in words',
    `CONTENTS\n\nChapter One\n\nChapter Twenty-Two: Calm\n\nChapter One\n\n${PROSE}\n\nPart one of it\n\nChapter Twenty-Two: Calm\n\n${PROSE}`,
    ['Book', 'Chapter One', 'Chapter Twenty-Two: Calm'],
  ],
  [
    'Chinese headings, without blank lines',
    '目录\n序章\n第一章 雨夜\n第12章归来\n序章\n　　雨很大。\n第一章 雨夜\n　　“谁？”\n第一章里他写道，没有人。\n第12章归来\n　　天亮了。',
    ['Book', '序章', '第一章 雨夜', '第12章归来'],
  ],
])('%s count without numerals, but not in books from before', (_, text, titles) => {
  expect(titlesOf(text)).toEqual(titles)
  expect(titlesOf(text, 'txt-rules-1')).toEqual(['Book'])
  // One heading with a numeral is enough to make the worded headings below it plain text again.
  expect(titlesOf(`Chapter 1\n\n${text}`)).toEqual(['Chapter 1'])
})

test('a printed table of contents starts no chapters', () => {
  const text = `CONTENTS\n\nChapter 1\n\nChapter 2\n\nChapter 1\n\n${PROSE}\n\nChapter 2\nEnd`
  const { chapters, toc, warnings } = parseTxtBook(text)
  expect(chapters.map(({ title, paragraphs }) => [title, ...paragraphs])).toEqual([
    ['Untitled', 'CONTENTS', 'Chapter 1', 'Chapter 2'],
    ['Chapter 1', PROSE],
    ['Chapter 2', 'End'],
  ])
  // The chapter's name also stands in the printed list, so only its last place is the real
  // heading. Cleaning changes nothing in this text, so offsets in source and result agree.
  expect(toc[2]).toEqual({ label: 'Chapter 2', index: 2, offset: text.lastIndexOf('Chapter 2') })
  expect(warnings).toEqual([
    'pg-markers-absent',
    'toc-region-excluded:contents',
    'toc-candidates-dropped:2',
  ])
})

test('a long text without headings is cut by length', () => {
  // Each paragraph has 78 characters and a break of two, so 52 of them span 4,158 characters.
  const { chapters, text } = parseTxtBook(Array(120).fill(PROSE).join('\n\n'))
  expect(chapters.map(({ paragraphs }) => paragraphs.length)).toEqual([52, 52, 16])
  // The excerpt ends at a whole word: these are 28 letters and spaces, and " was" would make 32,
  // beyond the 30 seen above.
  const title = 'It was the best of times, it…'
  expect(chapters[1]).toMatchObject({ title, titleIsExcerpt: true, synthetic: true })
  expect(chapters[2]?.end).toBe(text.length)
})

const START = '*** START OF THE PROJECT GUTENBERG EBOOK X ***'
const END = '*** END OF THIS PROJECT GUTENBERG EBOOK X ***'
// Only the first warning is compared, and those about the markers come before those about removed
// marks. Inverted markers leave the text uncut.
test.each([
  [`Head\n${START}\nBody\n${END}\nLicence`, 'Body', 'toc-region-undetected'],
  [`Head\n${START}\nBody`, 'Body', 'pg-end-missing'],
  [`Body\n${END}\nLicence`, 'Body', 'pg-start-missing'],
  [`${END}\n${START}`, `${END}\n${START}`, 'pg-markers-inverted'],
  [
    'A[12] “_fine_ _day_” snake_case_name\n\n-=-=\n\n[Illustration: a\ncat]End',
    'A “fine day” snake_case_name\n\nEnd',
    'pg-markers-absent',
  ],
])('cleans %j', (source, text, firstWarning) => {
  const book = parseTxtBook(source)
  expect([book.text, book.warnings[0]]).toEqual([text, firstWarning])
})

// Merge and preserve each get lengths that auto folds the other way, so an ignored option would
// fail: auto leaves 70, 72 and 30 as three paragraphs, merge makes one.
test.each([
  ['auto', [70, 72, 30], 3],
  ['auto', [70, 70, 70, 20], 1],
  ['merge', [70, 72, 30], 1],
  ['preserve', [70, 70, 70, 20], 4],
] as const)('%s folds lines of %j characters into %i', (foldStyle, lengths, count) => {
  const text = lengths.map((length) => 'a'.repeat(length)).join('\n')
  expect(parseTxtBook(text, { foldStyle }).chapters[0]?.paragraphs).toHaveLength(count)
})
