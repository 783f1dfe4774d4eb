/*
 * Times loading a generated dictionary through the client against a plain decode and collator sort
 * of the same keys, with the file built once in setup.
 */
import type { Bench } from '../../../../scripts/bench/bench'
import { buildMdx } from '../../../../tests/fixtures/mdict'
import { loadMdict, unloadMdict } from '../mdictClient'

/**
 * Padding keeps the keys equally long: index 35 gives "w0000z", index 36 "w00010".
 */
const words = Array.from({ length: 100_000 }, (_, i) => `w${i.toString(36).padStart(5, '0')}`)
let file: File

export const opening: Bench = {
  name: 'MDict: opening 100,000 entries, against decoding and sorting their keys',
  rounds: 5,
  async setup() {
    const entries = words.map((word): [string, string] => [word, `<p>${word.repeat(20)}</p>`])
    file = new File([buildMdx(entries, { entriesPerBlock: 2000 })], 'large.mdx')
  },
  ours: () => loadMdict(file),
  bare() {
    const keys = new TextDecoder().decode(new TextEncoder().encode(words.join('\0')))
    return keys.split('\0').sort(new Intl.Collator('en').compare)
  },
  teardown: async () => unloadMdict(),
}
