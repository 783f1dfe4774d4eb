/*
 * Runs the body filter over small made-up books and compares its verdict on each section. A case
 * gives its sections as labels, word count and optional opening, and the result as one string with
 * a mark per section: the drop reason, or "-" for a kept one. Limits are shares of the whole book,
 * so changing one word count can shift the verdict on other sections.
 */
import { expect, test } from 'vitest'
import { filterBodySections } from '../bodyFilter'

/** Entries of the contents that lead into the same section are parted by "/". */
type Section = [labels: string, words: number, opening?: string]

/**
 * Alone, each chapter is a third of the 6000 words, under the 40 % that would protect it whatever
 * its label.
 */
const STORY: Section[] = [1, 2, 3].map((n) => [`Chapter ${n}`, 2000])

// Several sizes sit close to a limit. After the author page, 909 of 6909 words (13 %) are dropped,
// but 2009 of 8009 are just over a quarter, so the teaser stays. Fog and Rain hold 700 of 6700
// words, over the tenth allowed for a tail without telling labels.
test.each<[string, Section[], string]>([
  [
    'front matter by label and by opening',
    [['Cover', 0], ['', 700, ' Table of\n Contents'], ['', 900, 'Contents'], ...STORY],
    'strong strong - - - -',
  ],
  ['a section that is most of the book stays', [['Contents', 5000], ...STORY], '- - - -'],
  ['a list of titles, even alone', [['', 20, 'Emma * Persuasion']], 'star'],
  ["the author's page", [['Jane Austen', 500], ['Unknown', 500], ...STORY], 'author - - - -'],
  ["the author's own introduction", [['Introduction', 500], ...STORY], '- - - -'],
  ["an editor's", [['Preface', 9], ['Introduction', 500], ...STORY], 'strong intro - - -'],
  [
    'all from the author on',
    [...STORY, ['About the Author', 9], ['Teaser', 900]],
    '- - - anchor anchor',
  ],
  ['unless that is much', [...STORY, ['About the Author', 9], ['Teaser', 2000]], '- - - strong -'],
  ['a short tail', [...STORY, ['', 450], ['Afterword', 900], ['', 350]], '- - - - tail tail'],
  ['a short last chapter', [...STORY, ['IV. Home', 50]], '- - - -'],
  [
    'nothing but short chapters',
    [
      ['Fog', 200],
      ['Rain', 200],
      ['Sun', 200],
      ['Afterword', 50],
    ],
    '- - - tail',
  ],
  [
    'chapters in one file with the contents, or with notes between them',
    [
      ['Contents/Chapter 1/Chapter 2', 2000, 'Contents'],
      ['Notes/Part Two/Chapter 3', 2000],
      ...STORY,
    ],
    '- - - - -',
  ],
  ['notes by chapter', [...STORY, ['Notes/Chapter 1/Chapter 2', 500]], '- - - tail'],
  ['a few short chapters after a long one', [...STORY, ['Fog', 350], ['Rain', 350]], '- - - - -'],
  ['a book without words', [['Cover', 0]], '-'],
])('%s', (_, sections, reasons) => {
  const book = sections.map(([labels, words, opening = ''], i) => {
    const [label = '', ...laterLabels] = labels.split('/')
    // The opening's own words come on top of the given count, so the list of titles has 22 words,
    // not 20.
    return { href: String(i), label, laterLabels, text: opening + ' word'.repeat(words) }
  })
  // The double space checks that names are normalized before comparing; "Unknown" must not match
  // the section of that name.
  const { dropped } = filterBodySections(book, ['Jane  Austen', 'Unknown'])
  const found = book.map((section) => dropped.find(({ href }) => href === section.href)?.reason)
  expect(found.map((reason) => reason ?? '-').join(' ')).toBe(reasons)
})
