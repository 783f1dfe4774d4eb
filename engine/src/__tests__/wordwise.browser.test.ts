/*
 * Checks how hard words get glosses: which words are collected or asked for, how answers are
 * merged, where glosses are drawn and which give way in a collision. `chapter` builds the text in
 * an iframe and `context` supplies tiers, masks and known glosses. Collecting and merging share
 * the `requested` and `miss` sets and the gloss map, so the order of calls within a test decides
 * its results. Drawn glosses need the style, an open gate and written attributes before they can
 * be measured.
 */
import { afterEach, expect, test } from 'vitest'
import {
  applyWordwiseGate,
  collectGlossCandidates,
  collectUnknownWords,
  ensureWordwiseCss,
  type GlossCandidate,
  type GlossScanContext,
  mergeGlossPatches,
  suppressGlosses,
  writeGlossAttrs,
} from '../wordwise'

let frame: HTMLIFrameElement | undefined
afterEach(() => frame?.remove())

function chapter(body: string): Document {
  frame = document.body.appendChild(document.createElement('iframe'))
  const doc = frame.contentDocument!
  // A star wraps only the word characters after it, so `*arid plains` marks `arid`. The 18px font
  // is the base of the gloss size expected below.
  doc.documentElement.innerHTML = `<head></head><body style="font:18px/1.6 serif">${body.replace(
    /\*(\w+)/g,
    '<span class="tcl-3">$1</span>',
  )}</body>`
  return doc
}

const TIERS = {
  arid: { tier: 2 },
  brisk: { tier: 3 },
  candid: { tier: 4 },
  dour: { tier: 5 },
  easy: { tier: 1 },
  faint: { tier: 3, faded: true },
}

function context(glosses: Record<string, string> = {}): GlossScanContext & {
  glossMap: Map<string, string>
  miss: Set<string>
} {
  // The results fit masks read as bit n for tier n, both of which must agree. They share bits 2 to
  // 5, so `easy` at tier 1 is left out even when its gloss is known.
  return {
    tierMap: new Map(Object.entries(TIERS)),
    gateMask: 0b11111110,
    densityMask: 0b00111100,
    glossMap: new Map(Object.entries(glosses)),
    miss: new Set(),
    requested: new Set(),
  }
}

test('only the first place in running text of a word that is hard enough is glossed', () => {
  const doc = chapter(`<h2>*Arid</h2><table><td>*arid</td></table>
    <aside epub:type="note endnote"><p>*dour</p></aside><p>*faint *easy *other *Arid *arid *brisk</p>`)
  const state = context({ arid: '干旱的', faint: '微弱的', easy: '容易的' })
  const { candidates, unknownWords } = collectGlossCandidates(doc, state)
  // The paragraph holds only six marked words, so a place of 7 means that those in the heading,
  // table and note are counted although they are passed over.
  expect(candidates.map(({ word, seq }) => [word, seq])).toEqual([['arid', 7]])
  expect(unknownWords).toEqual(['brisk'])
  // `arid` is marked as requested too, although its gloss was already at hand.
  expect([...state.requested]).toEqual(['arid', 'brisk'])

  // These bits have none in common with the density mask, so no word passes and none may be marked
  // as requested.
  const closed = { ...context(), gateMask: 0b11 }
  expect([collectUnknownWords(doc, closed), closed.requested.size]).toEqual([[], 0])
})

test('a word is asked for once, again after a failure and never after a miss', () => {
  const doc = chapter('<p>*arid *brisk *candid</p>')
  const state = context()
  const merge = (...entries: Parameters<typeof mergeGlossPatches>[3]) =>
    mergeGlossPatches(state.glossMap, state.miss, state.requested, entries)
  expect(collectUnknownWords(doc, state)).toEqual(['arid', 'brisk', 'candid'])
  expect(collectUnknownWords(doc, state)).toEqual([])
  // Neither entry adds a gloss, but they differ later: `retry` lets `arid` be asked for again,
  // while the blank gloss makes `brisk` a miss.
  expect(merge({ word: 'arid', gloss: 'x', retry: true }, { word: 'brisk', gloss: ' ' })).toBe(0)
  // Word and gloss are trimmed and the word is lowercased, so both entries mean `candid`. The
  // first gloss stays and only one is counted.
  expect(merge({ word: ' Candid ', gloss: ' 坦率的 ' }, { word: 'candid', gloss: '诚恳的' })).toBe(
    1,
  )
  expect(collectUnknownWords(doc, state)).toEqual(['arid'])
  expect([...state.glossMap]).toEqual([['candid', '坦率的']])
  // Even with no record of requests, `brisk` stays out through the miss and `candid` through its
  // gloss.
  state.requested = new Set()
  expect(collectUnknownWords(doc, state)).toEqual(['arid'])
})

test('glosses appear without moving a letter', () => {
  const doc = chapter(`<p>${'some words and *arid plains '.repeat(8)}</p>`)
  const places = () =>
    [...doc.querySelectorAll('span, p')].map((e) => JSON.stringify(e.getBoundingClientRect()))
  const before = places()
  ensureWordwiseCss(doc)
  ensureWordwiseCss(doc)
  applyWordwiseGate(doc, true)
  const { candidates } = collectGlossCandidates(doc, context({ arid: '干旱的' }))
  // Writing the same candidates again must change nothing, hence 1 and then 0.
  expect([writeGlossAttrs(candidates), writeGlossAttrs(candidates)]).toEqual([1, 0])
  expect(places()).toEqual(before)
  expect(doc.querySelectorAll('style')).toHaveLength(1)

  const word = doc.querySelector('span')!
  const { box, glossPx } = candidates[0]!
  // With 18px text the gloss is 10.44px, and its three characters make a box 31.32px wide.
  expect(glossPx).toBeCloseTo(18 * 0.58)
  expect(box.right - box.left).toBeCloseTo(3 * glossPx)
  const gloss = getComputedStyle(word, '::after')
  expect([gloss.content, Number.parseFloat(gloss.height)]).toEqual([
    '"干旱的"',
    expect.closeTo(box.bottom - box.top, 1),
  ])
  // Closing the gate must hide the gloss by itself, with nothing collected or written anew.
  applyWordwiseGate(doc, false)
  expect(getComputedStyle(word, '::after').content).toBe('none')
})

test('a gloss stands as high above the first line of a page as above any other', () => {
  const doc = chapter('<p>*arid<br>*brisk</p><p>*candid</p>')
  // The column break puts `candid` on the first line of its page, while `brisk` stands on a second
  // line. Pointer events are forced on so that the glosses can be hit.
  doc.head.innerHTML = `<style>html { columns: 2; padding-top: 30px } body, p { margin: 0 }
    p + p { break-before: column } span::after { pointer-events: auto !important }</style>`
  ensureWordwiseCss(doc)
  applyWordwiseGate(doc, true)
  const glosses = context({ brisk: '轻快的', candid: '坦率的' })
  const { candidates } = collectGlossCandidates(doc, glosses)
  writeGlossAttrs(candidates)
  // Generated content has no box to ask for, but it can be hit.
  const hits = candidates.map(({ el, box }) => {
    // A hit on `::after` reports its element, so a gloss drawn lower than its box would miss this
    // point 2 px below the top.
    return doc.elementFromPoint((box.left + box.right) / 2, box.top + 2) === el
  })
  expect(hits).toEqual([true, true])
})

test('a gloss keeps its distance from letters whose font has come late', async () => {
  const doc = chapter('<p style="font-family: Late, monospace">*arid</p>')
  const font = `${location.origin}/fonts/Literata-Regular.woff2`
  doc.head.innerHTML = `<style>@font-face { font-family: Late; src: url(${font}) }</style>`
  const inkStart = () => collectGlossCandidates(doc, context({ arid: '干旱的' })).candidates[0]!.dy
  // This must come before the wait, while the fallback font is still in use; a measurement kept
  // from here would make the second one equal.
  const early = inkStart()
  await doc.fonts.ready
  expect(inkStart()).not.toBe(early)
})

function placed(seq: number, wordTop: number, left: number, tier = 3): GlossCandidate {
  // Each box is 30 px wide, so lefts of 0 and 27 overlap by 3 px and lefts of 0 and 29.5 by only
  // half a pixel.
  const box = { top: wordTop - 10, bottom: wordTop, left, right: left + 30 }
  return { seq, wordTop, tier, box } as GlossCandidate
}

// In the last case the third word is 3 px below the first but 1.5 px below the second. Measured
// from the second it would join their line and collide with the first, whose box it overlaps from
// 110 to 130.
test.each([
  ['the harder word wins', [placed(1, 100, 0), placed(2, 100, 27, 5)], [2]],
  ['between equals the earlier word wins', [placed(1, 100, 0), placed(2, 101, 27)], [1]],
  ['half a pixel is no collision', [placed(1, 100, 0), placed(2, 100, 29.5)], [1, 2]],
  [
    'a line is measured from its first word',
    [placed(1, 100, 0), placed(2, 101.5, 100), placed(3, 103, 110)],
    [1, 2, 3],
  ],
])('%s', (_, candidates, kept) => {
  // The input is reversed so that the result cannot lean on the order in which candidates arrive.
  expect(suppressGlosses(candidates.toReversed()).map(({ seq }) => seq)).toEqual(kept)
})
