/*
 * Times the opening of generated MOBI books in three pairings of kind and packing, each beside a
 * plain inflate of the same markup. The chapters come from a fixed word list without random
 * numbers, so that runs can be compared. The book and the deflated text are built in the setup,
 * which has to run before either of the timed functions.
 */
import { unzlibSync, zlibSync } from 'fflate'
import type { Bench } from '../../../../scripts/bench/bench'
import { buildMobi, type MobiKind } from '../../../../tests/fixtures/mobi'
import type { Packing } from '../../../../tests/fixtures/mobiPacking'
import { MOBI } from '../../mobi'

const WORDS = Array.from({ length: 3000 }, (_, i) =>
  Math.sin(i + 1)
    .toString(36)
    .slice(3, 9),
)
/**
 * The stride shares no factor with 3000, so the 60 words of a paragraph come from 60 places in the
 * list: from 0 it goes to 2729, then to 2458.
 */
const paragraph = (at: number) =>
  `<p>${Array.from({ length: 60 }, (_, i) => WORDS[(at + i * 104729) % WORDS.length]).join(' ')}</p>`
const chapter = (number: number) =>
  `<h1 place="c${number}">${number}</h1>${Array.from({ length: 116 }, (_, i) => paragraph(number * 7919 + i * 61)).join('\n')}`

function openingBench(kind: MobiKind, packing: Packing): Bench {
  let file: Blob
  let deflated: Uint8Array
  return {
    name: `open a MOBI book of 5 MB, ${kind} packed by ${packing} (bare: inflate its text)`,
    async setup() {
      const chapters = Array.from({ length: 100 }, (_, i) => chapter(i))
      const contents = chapters.map((_, i) => ({ title: `Chapter ${i}`, place: `c${i}` }))
      file = new Blob([buildMobi({ chapters, contents, packing }, kind)])
      deflated = zlibSync(new TextEncoder().encode(chapters.join('')))
    },
    ours: () => new MOBI().open(file),
    bare: () => unzlibSync(deflated),
  }
}

export const benches = [
  openingBench('mobi6', 'palmdoc'),
  openingBench('mobi6', 'huffcdic'),
  openingBench('kf8', 'palmdoc'),
]
