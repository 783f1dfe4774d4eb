/*
 * Runs the extractor in a real browser on tiny made-up books and on the served demo books. The
 * same two sentences go in as EPUB and as TXT and must give the same lemma counts.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../tests/fixtures/epub'
import { computeBookDifficulty } from '../book/bookDifficulty'
import { ANALYZER_VERSION } from '../book/lemmaProfile'
import { extractBookLemmaFreq } from '../bookTextExtractor'
import { loadCocaFrequency } from '../cocaFrequency'

const STORY = 'Holmes saw the mice. The mice ran.'
/**
 * These add up to 6, while the story has 7 words: "Holmes" counts as a token but gets no lemma.
 */
const STORY_LEMMAS = { see: 1, the: 2, mouse: 2, run: 1 }

test('only the body of an EPUB is counted, section by section', async () => {
  const epub = buildEpub({
    chapters: [
      { title: 'Copyright', body: '<p>reserved</p>' },
      { title: 'Chapter 1', body: '<h1>Holmes</h1><p>saw the<br/>mice.</p><p>The mice ran.</p>' },
    ],
  })
  expect(await extractBookLemmaFreq(epub.buffer)).toEqual({
    totalTokens: 7,
    lemmaFreq: STORY_LEMMAS,
    sectionCount: 2,
    sectionWords: [0, 7],
    analyzerVersion: ANALYZER_VERSION,
  })
})

test('a TXT book is counted whole', async () => {
  const profile = await extractBookLemmaFreq(await new Blob([STORY]).arrayBuffer(), 'txt')
  expect(profile).toMatchObject({ lemmaFreq: STORY_LEMMAS, sectionCount: 1, sectionWords: [] })
})

test('the demo books get their difficulty in the obvious order', async () => {
  const levels: number[] = []
  for (const name of ['the-last-ferry', 'the-map-of-small-rivers', 'moby-dick']) {
    const bytes = await (await fetch(`/books/${name}.epub`)).arrayBuffer()
    const { lemmaFreq } = await extractBookLemmaFreq(bytes)
    levels.push(computeBookDifficulty(lemmaFreq, await loadCocaFrequency()).level)
  }
  // Each level must be strictly higher than the one before; the first is compared with 0.
  for (const [i, level] of levels.entries()) expect(level).toBeGreaterThan(levels[i - 1] ?? 0)
})
