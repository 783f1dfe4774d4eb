/*
 * Checks that soft hyphens inside words stay in the book but are invisible to everything that
 * deals with words. Both tests open the same book: the first taps a syllable and reads what the
 * app is told, the second sends tiers, glosses and saved words. PLAIN is TEXT without its soft
 * hyphens.
 */
import { expect, test } from 'vitest'
import { buildMobi } from '../../../../tests/fixtures/mobi'
import { openInFrame } from '../../../../tests/fixtures/readerFrame'

const TEXT = 'The vol\u00adun\u00adteers made a prod\u00aduct of their own, by hand.'
const PLAIN = 'The volunteers made a product of their own, by hand.'
const book = new Blob([buildMobi({ chapters: [`<p>${TEXT}</p>`] }, 'kf8')])

test('a tap takes the whole word, and the app gets no soft hyphen', async () => {
  const reader = await openInFrame(book)
  const { doc } = reader.chapter()
  const syllable = doc.createRange()
  syllable.setStart(doc.querySelector('p')!.firstChild!, TEXT.indexOf('un'))
  syllable.setEnd(syllable.startContainer, syllable.startOffset + 2)
  const { x, y, width, height } = syllable.getBoundingClientRect()
  const point = { clientX: x + width / 2, clientY: y + height / 2 }
  doc.body.dispatchEvent(new MouseEvent('click', { bubbles: true, ...point }))
  // The CFI counts the soft hyphens of the book: the word starts at 4 and has ten letters and two
  // hyphens, so it ends at 16. The texts and hlEnd refer to the cleaned sentence.
  expect(await reader.next('onSelectionEnd')).toMatchObject({
    text: 'volunteers',
    cfi: expect.stringMatching(/:4,.*:16\)$/),
    contextText: PLAIN,
    snapshotText: PLAIN,
    hlEnd: PLAIN.length,
  })
  expect((await reader.next('onVisibleText')).text).toBe(PLAIN)
})

test('colours, glosses and marks take the whole word', async () => {
  const reader = await openInFrame(book)
  const { body } = reader.chapter().doc
  const texts = (selector: string) =>
    Array.from(body.querySelectorAll(selector), ({ textContent }) => textContent)
  reader.send('setWordwise', { on: true, densityMask: 0xff })
  // "prod" is a piece between soft hyphens, not a word, so it must get no colour; "product" is
  // reported as unknown instead.
  const words = ['volunteers', 'prod'].map((word) => ({ word, tier: 3 }))
  reader.send('markTierColors', { words, mask: 0xff })
  const { tokens } = await reader.next('tierUnknownTokens')
  expect(tokens).toEqual(['the', 'made', 'a', 'product', 'of', 'their', 'own', 'by', 'hand'])
  expect((await reader.next('glossRequest')).words).toEqual(['volunteers'])
  expect(texts('[class^="tcl-"]')).toEqual(['vol\u00adun\u00adteers'])

  reader.send(
    'markWords',
    ['product', 'teers'].map((word) => ({ word, count: 1 })),
  )
  await expect.poll(() => texts('[class^="wlm-"]')).toEqual(['prod\u00aduct'])
  expect(body.textContent).toBe(TEXT)
})
