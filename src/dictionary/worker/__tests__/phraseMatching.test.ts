/*
 * Runs `findPhrases` over one index of ten phrases, built once while the module loads. The cases
 * cover its three kinds of query: a whole sentence, one word within a sentence, and a bare
 * selection. Each compares the headings of the phrases found, order included.
 */
import { expect, test } from 'vitest'
import { buildPhraseIndex } from '../phraseIndex'
import { findPhrases } from '../phraseMatching'
import type { PhraseQuery } from '../protocol'

/**
 * An entry is matched by `k` where it has one but is reported by `w`, so "make up his mind" yields
 * "make up one's mind". The spread comes last, which lets an entry's own tier replace the default
 * 'A'. The two entries for "pick up" compete: the tier B one has the lower `r` and must still lose
 * in a sentence.
 */
const index = await buildPhraseIndex(
  [
    { w: 'pick up (rare)', k: 'pick up', tier: 'B', r: 1 },
    { w: 'pick up', r: 9 },
    { w: 'take off', r: 2 },
    { w: 'take it off', r: 1 },
    { w: 'make up', r: 3 },
    { w: "make up one's mind", k: 'make up his mind', r: 7 },
    { w: "ship's coat", tier: 'B', r: 4 },
    { w: 'at the end of it', r: 5 },
    { w: 'like that', r: 6 },
    { w: 'Good day', r: 8, isFixed: true },
  ].map((phrase) => ({ tier: 'A', t: '', ty: 'phrasal', ...phrase })),
)
const sentence = 'He picked it up, took off his ship’s coat and made up his mind.'

// The two coverage cases fence in the threshold: 4 of 5 words (0.8) is enough for a selection, 2
// of 3 (about 0.67) is not.
test.each<[string, PhraseQuery, string[]]>([
  [
    'a sentence gives its phrases in order, without overlaps and rare ones',
    { mode: 'sentence', selection: sentence },
    ['pick up', 'take off', "make up one's mind"],
  ],
  ['at least one is given', { mode: 'sentence', selection: sentence, limit: 0 }, ['pick up']],
  [
    'a word gives the phrases that hold any of its forms, the longest first',
    { mode: 'word', selection: 'make', sentence },
    ["make up one's mind", 'make up'],
  ],
  ['a pronoun gives none', { mode: 'word', selection: 'it', sentence }, []],
  [
    'a skipped pronoun beats the same span with it',
    { mode: 'word', selection: 'took', sentence: 'She took it off.' },
    ['take off'],
  ],
  [
    'four of five words cover a selection',
    { selection: 'he made up his mind' },
    ["make up one's mind"],
  ],
  ['two of three do not', { selection: 'he took off' }, []],
  ['a selected phrase may be a rare one', { selection: 'ship’s coats-' }, ["ship's coat"]],
  [
    'a word in -ly and an exclamation match only as written',
    { mode: 'sentence', selection: 'It is likely that better days come.' },
    [],
  ],
  [
    'an exclamation and a verb as written',
    { mode: 'sentence', selection: 'Good day! I liked that.' },
    ['Good day', 'like that'],
  ],
  ['five words are no phrase', { selection: 'at the end of it' }, []],
])('%s', (_, query, phrases) => {
  expect(findPhrases(index, query).map(({ entry }) => entry.w)).toEqual(phrases)
})
