/*
 * Runs words, sentence ends and book excerpts through the exported sentence functions and compares
 * the resulting strings and offsets. In the context tables square brackets mark the looked-up
 * word, and contextOf turns them into the offsets that buildContextSentence takes. The remaining
 * cases go to the functions beneath it: whether a period ends a sentence, where a sentence begins
 * and ends, and how quotes and white space are tidied. Most cases are table rows, so a new rule
 * usually needs one more row and no new code.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  buildContextSentence,
  getSentenceRangeOffsets,
  normalizeExampleText,
  shouldBreakAfterPeriod,
} from '../sentence'

// Puts the real Intl back even when the segmenter test fails halfway, so the later tests do not
// run without it.
afterEach(() => vi.unstubAllGlobals())

/** The context of the word between square brackets. */
function contextOf(marked: string, build = buildContextSentence): string {
  // The offsets must fit the text without brackets. The opening bracket stands before the word's
  // end but not before its start, so one is taken off the end alone: '[She] called' gives 0 and 4
  // - 1 = 3.
  const start = marked.indexOf('[')
  const end = marked.indexOf(']') - 1
  return build(marked.replace(/[[\]]/g, ''), start, end, 'fallback')
}

// Pairs of rows share a text and differ in the marked word, because the word chooses the sentence.
// 'etc.' ends one before 'Then', while 'Dr.', 'St.' and initials before a name do not. A line
// break ends the context too, and an empty text gives the fallback.
test.each([
  ['[She] called Dr. Hale at once. He came.', 'She called Dr. Hale at once.'],
  ['She called Dr. [Hale] at once. He came.', 'She called Dr. Hale at once.'],
  ['They sold [fruit], nuts, etc. Then they left.', 'They sold fruit, nuts, etc.'],
  ['They sold fruit, nuts, etc. [Then] they left.', 'Then they left.'],
  [
    'They [went] to St. Petersburg with J. R. Hale. He came.',
    'They went to St. Petersburg with J. R. Hale.',
  ],
  ['See No. 5 and vol. II [there]. He said no. She left.', 'See No. 5 and vol. II there.'],
  ['He [nodded] twice. "and then he was gone," she wrote.', 'He nodded twice.'],
  ['It was late. "Where is he?" she [asked].', '"Where is he?" she asked.'],
  ['“Go away!” [said] Mr. Hale. He left.', '"Go away!" said Mr. Hale.'],
  ['“Go away!” The old man [thought] of the sea.', 'The old man thought of the sea.'],
  ['He [said]\nnothing at all.', 'He said.'],
  ['The tide is [full],\nthe moon lies fair.', 'The tide is full,'],
  ['She thought “it is [over].” Then it was.', 'She thought “it is over.”'],
  ['A  line\u00A0of [white]\tspace .', 'A line of white space.'],
  ['It was all he want\u00aded. Holmes [left] at once.', 'Holmes left at once.'],
  ['', 'fallback'],
])('the context of %s', (marked, context) => {
  expect(contextOf(marked)).toBe(context)
})

// The copy imported at the top was evaluated with the real Intl. Resetting the modules after the
// stub makes the import below evaluate the module again, now with no Segmenter to find. Context
// then still works from punctuation, but sentence ranges are undefined.
test('without a segmenter the marks alone decide', async () => {
  vi.stubGlobal('Intl', {})
  vi.resetModules()
  const fresh = await import('../sentence')
  const text = 'One is here. Two [is] there! Three.'
  expect(contextOf(text, fresh.buildContextSentence)).toBe('Two is there!')
  expect(fresh.getSentenceRangeOffsets('One. Two.', 0)).toBeUndefined()
})

// The limit is 600 UTF-16 units. The fox takes two, so after 599 letters it would reach 601; it is
// dropped whole instead of being split into half a surrogate pair.
test('a long sentence is cut around the word, but never through a character', () => {
  expect(buildContextSentence('a'.repeat(700), 0, 1)).toBe('a'.repeat(600))
  expect(buildContextSentence(`${'a'.repeat(599)}🦊b`, 0, 1)).toBe('a'.repeat(599))
  // 1050 characters before the word and 1350 behind it force a cut on both sides. The pattern
  // accepts a phrase cut between words, but no broken word.
  const [before, after] = ['and so '.repeat(150), ' but then'.repeat(150)]
  const context = buildContextSentence(`${before}here${after}`, before.length, before.length + 4)
  expect(context).toMatch(/^(so )?(and so )+here( but then)+( but)?$/)
})

// The end is exclusive and takes in the space before the next sentence: 'She' begins at 7 and 'He'
// at 31. An offset past the text picks the last sentence, a negative one none.
test('the range of a sentence reaches to the next one', () => {
  const text = 'Hello. She met Mr. Hale there. He came.'
  expect(getSentenceRangeOffsets(text, 7)).toEqual({ start: 7, end: 31 })
  expect(getSentenceRangeOffsets(text, 999)).toEqual({ start: 31, end: 39 })
  expect(getSentenceRangeOffsets(text, -1)).toBeUndefined()
  expect(getSentenceRangeOffsets('', 0)).toBeUndefined()
})

// The text behind the period matters as much as the text before it: 'U.S.' goes on before 'Army'
// but ends before 'The'. A lone 'I.' ends a sentence after 'said' and is an initial after
// 'Robert'.
test.each([
  ['the guests waited for Mr.', ' Hale came in', false],
  ['he said no.', ' I refuse.', true],
  ['troops of the U.S.', ' Army marched', false],
  ['troops of the U.S.', ' The end came', true],
  ['a letter from J.', ' Smith arrived', false],
  ['a degree, a Ph.', ' D. at last', false],
  ['tools, nails, etc.', ' Then he left', true],
  ['at the end.', ' and then', false],
  ['at the end.', '” “Then', true],
  ['他走了 x1.', ' 你好', true],
  ['the last page.', '', true],
  ['all he want\u00aded.', ' Holmes left', true],
  ['a word with Mr.', ' An\u00adder\u00adson', false],
  ['see page 5.', ' The next', true],
  ['his fiancée.', ' Holmes left', true],
  ['“Go,” said I.', ' Holmes left', true],
  ['met Robert I.', ' Smith', false],
  ['see vol.', ' I, chapter 4', false],
])('%s|%s', (before, after, ends) => {
  expect(shouldBreakAfterPeriod(before, after)).toBe(ends)
})

// Quotes go when they wrap the whole text or have no partner, and stay when they enclose a part of
// it. Dialogue gets straight double quotes, but a verb of speech is not enough for that: 'He said
// nothing, and “left”, then.' stays as it is.
test.each([
  ['wrapped', '“He was gone.”', 'He was gone.'],
  ['wrapped twice', '« “He was gone.” »', 'He was gone.'],
  ['a stray quote in front', '” He was gone.', 'He was gone.'],
  ['a stray quote behind', 'He was gone.”', 'He was gone.'],
  ['a stray quote before the mark', 'He was gone ".', 'He was gone.'],
  ['a quotation at the end', 'He cried “help.”', 'He cried “help.”'],
  ['a quoted word before the mark', 'He didn’t call it “home”.', 'He didn’t call it “home”.'],
  ['a straight quoted word before the mark', 'He called it "home".', 'He called it "home".'],
  ['speech on both sides', '“Go,” he said, “now.”', '“Go,” he said, “now.”'],
  ['single quotes around an apostrophe', '‘I don’t know.’', '‘I don’t know.’'],
  ['a quotation in front', '“Yes” was all it took.', '“Yes” was all it took.'],
  ['dialogue', '“I am here,” he said.', '"I am here," he said.'],
  [
    'dialogue in single quotes',
    "'I am here,' the old man whispered softly.",
    '"I am here," the old man whispered softly.',
  ],
  ['dialogue between closing quotes', '”I am here,” he said.', '"I am here," he said.'],
  ['a shouted line', '“Get out!” she yelled.', '"Get out!" she yelled.'],
  [
    'a verb of speech alone',
    'He said nothing, and “left”, then.',
    'He said nothing, and “left”, then.',
  ],
  ['white space', ' \n ', ''],
])('%s', (_, text, normalised) => {
  expect(normalizeExampleText(text)).toBe(normalised)
})

// A pattern that backtracks would never come to an end here.
test.each(['a,” ', 'a ', '” said ', "a' , ", '. ', '"', 'Mr. '])(
  'a paragraph of nothing but %j gives a context that fits a card',
  (piece) => {
    // The word sits ten characters before the end, so nearly the whole repeated text lies in front
    // of it, where a search for the sentence start has most to go through.
    const text = piece.repeat(5000)
    const context = buildContextSentence(text, text.length - 10, text.length - 9)
    expect(context.length).toBeLessThanOrEqual(600)
  },
)
