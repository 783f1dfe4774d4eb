/*
 * Checks the grammar code from tree to display: placing nodes, cutting spans, picking trunk lines,
 * laying out labels, caching and splitting sentences. Where a tree is needed, `node` and `analyse`
 * build it through the real `normalizeGrammarTree`, so offsets and texts come from the sentence
 * and not from the listed nodes. Stubbed globals are put back after each test, so that a missing
 * `Intl` can't leak into another one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '../../../../tests/fixtures/localStorage'
import { readGrammarCache, writeGrammarCache } from '../grammarCache'
import { buildGrammarSpans } from '../grammarSpans'
import { type GrammarAnalysis, normalizeGrammarTree } from '../grammarTree'
import { layOutRoleLabels } from '../roleLabelLayout'
import { splitSentences } from '../splitSentences'
import { clauseGroupTexts } from '../trunkLines'

const node = (role: string, text: string, ...children: object[]) => ({
  type: 'PIECE',
  role,
  text,
  children,
})

/**
 * The root must be `MAIN`, or normalizing would return no children. `stats` is left out, so
 * `clauseGroupTexts` sees no dropped nodes unless a test adds them.
 */
function analyse(sentence: string, ...children: object[]): GrammarAnalysis {
  const tree = normalizeGrammarTree(sentence, { type: 'MAIN', children })
  return { summary: '', translation: '', promptVersion: 10, model: '', tree }
}

afterEach(() => vi.unstubAllGlobals())

test('nodes are placed in order and inside their parents; the others are dropped', () => {
  const { tree } = analyse(
    'we know we can',
    node('主语', 'we'),
    node('动词', 'know'),
    node('宾语', 'we', node('谓语', 'can')),
    node('谓语', 'know'),
  )
  // The second "we" is sought from the end of the first, so it lands at 8, not 0. "动词" is no known
  // role, "can" lies outside its parent at 8 to 10, and the last "know" stands before the cursor.
  expect(tree.children).toMatchObject([{ start: 0 }, { start: 8, children: [] }])
  const crowded = analyse('a '.repeat(60), ...Array(60).fill(node('状语', 'a')))
  // The limit of 40 nodes counts the root.
  expect(crowded.tree.children).toHaveLength(39)
})

test('a node is found by its words alone, and never inside another word', () => {
  const { tree } = analyse(
    'There and then “he’d seen it,” we said.',
    node('主语', 'He'),
    node('谓语', "'d seen"),
    node('宾语', 'it.'),
  )
  // The texts are slices of the sentence, hence the small "he", the curly apostrophe and no full
  // stop. "There" and "then" contain "he" but don't match.
  expect(tree.children.map(({ text }) => text)).toEqual(['he', '’d seen', 'it'])
})

test('a core node is split around its core children, without punctuation and conjunctions', () => {
  const sentence = 'When it rains, she reads books; and letters.'
  const { tree } = analyse(
    sentence,
    node('状语', 'When it rains,', node('主语', 'it'), node('谓语', 'rains')),
    node('主语', 'she'),
    node('谓语', 'reads books; and letters.', node('宾语', 'books'), node('宾语', 'letters')),
  )
  const spans = buildGrammarSpans(sentence, tree).map(
    ({ role, start, end }) => role + sentence.slice(start, end),
  )
  // The adverbial isn't a core node and stays whole. The predicate leaves "; and" between its
  // objects and "." at the end, and both pieces are dropped.
  expect(spans).toEqual(['状语When it rains', '主语she', '谓语reads', '宾语books', '宾语letters'])
})

test('trunk lines appear only where every clause was found', () => {
  const blocks = [
    node('主语', 'He'),
    node('状语', 'often'),
    node('谓语', 'sang'),
    node('主语', 'we'),
    node('谓语', 'left'),
  ]
  const analysis = analyse('He often sang; we left.', ...blocks)
  expect(clauseGroupTexts(analysis)).toEqual(['He sang', 'we left'])
  expect(clauseGroupTexts({ ...analysis, stats: { nodes: 7, kept: 6, dropped: 1 } })).toEqual([])
  // Two semicolons call for three groups, but only two were found.
  expect(clauseGroupTexts(analyse('He often sang; we left; it rained.', ...blocks))).toEqual([])
  // A formal subject with a later subject begins no group, so one group remains, below the minimum
  // of two.
  expect(
    clauseGroupTexts(
      analyse('He often sang; we left.', { ...blocks[0], label: '形式主语' }, ...blocks.slice(1)),
    ),
  ).toEqual([])
})

test.each([
  [
    'inverted clauses keep their verbs',
    'Down came the cheese, and off ran the fox.',
    ['谓语 came', '主语 the cheese', '谓语 ran', '主语 the fox'],
    ['came the cheese', 'ran the fox'],
  ],
  [
    'a verb before a subject can belong to the clause before',
    'He ran and fell, and was she sorry!',
    ['主语 He', '谓语 ran', '谓语 fell', '谓语 was', '主语 she', '表语 sorry'],
    ['He ran fell', 'was she sorry'],
  ],
  [
    'a part before the first clause',
    'Come in, and I call him; we wait.',
    ['谓语 Come', '主语 I', '谓语 call', '宾语 him', '主语 we', '谓语 wait'],
    [],
  ],
  ['a subject without a verb', 'He, and we left.', ['主语 He', '主语 we', '谓语 left'], []],
])('trunk lines: %s', (_, sentence, parts, lines) => {
  const blocks = parts.map((part) => node(part.slice(0, 2), part.slice(3)))
  expect(clauseGroupTexts(analyse(sentence, ...blocks))).toEqual(lines)
})

test('labels keep their distance, and one that passes the edge pulls its line left', () => {
  const label = (left: number, lineTop: number) => ({ key: '', left, lineTop, width: 40 })
  const places = layOutRoleLabels(
    [label(10, 20), label(20, 20.2), label(30, 70), label(80, 70)],
    100,
  )
  expect(places.map(({ left }) => left)).toEqual([10, 56, 10, 60])
})

test('the cache answers only for the same sentence, owner and prompt', () => {
  stubLocalStorage()
  // These two share their hash.
  const [sentence, twin] = ['ab', 'bA']
  const analysis = analyse(sentence, node('主语', 'a'))
  writeGrammarCache(sentence, analysis, 'u:1')
  expect(readGrammarCache(sentence, 'u:1')).toEqual(analysis)
  expect([readGrammarCache(twin, 'u:1'), readGrammarCache(sentence, 'u:2')]).toEqual([null, null])
  writeGrammarCache(sentence, { ...analysis, promptVersion: 9 }, 'u:1')
  // The write replaced the entry under the same key, and version 9 isn't the current 10.
  expect(readGrammarCache(sentence, 'u:1')).toBeNull()
})

test.each([true, false])(
  'sentences are split alike with a segmenter (%s) and without',
  (hasSegmenter) => {
    // Constructing the missing `Segmenter` throws, which sends the splitter to its regular
    // expression.
    if (!hasSegmenter) vi.stubGlobal('Intl', {})
    expect(splitSentences('Mr. Gray\n came. “Why?” Nobody knew')).toEqual([
      'Mr. Gray came.',
      '“Why?”',
      'Nobody knew',
    ])
    expect(splitSentences(' ')).toEqual([])
  },
)
