/*
 * Runs `normalizeTtsText` over a table of source texts, each paired with the exact words it must
 * give; the source text doubles as the test's title.
 */
import { expect, test } from 'vitest'
import { normalizeTtsText } from '../onDevice/spokenText'

// Several rows mark where one reading ends: 1905 is spoken as a year but 1066 as a plain number,
// and 1990s becomes a decade while 1995s stays as written.
test.each([
  ['7:05, 10:00 or 21:45', "seven oh five, ten o'clock or twenty-one forty-five"],
  ['$1,250.99', 'one thousand two hundred fifty dollars and ninety-nine cents'],
  ['$1500', 'one thousand five hundred dollars'],
  ['£2.5 £1.01', 'two pounds and fifty pence one pound and one penny'],
  ['$1 $0.01 €0', 'one dollar one cent zero euros'],
  ['12.5%', 'twelve point five percent'],
  ['March 3rd, 2026', 'March third, twenty twenty-six'],
  ['May 1st, 2100', 'May first, twenty-one hundred'],
  ['the 1990s, 2000s, 1995s', 'the nineteen nineties, two thousands, 1995s'],
  ['1905; 2005; 1066', 'nineteen five; two thousand five; one thousand sixty-six'],
  ['1000005 and 1,000,000', 'one million five and one million'],
  ['2000000000000', 'two thousand billion'],
  ['21st 40th 100th 112th', 'twenty-first fortieth one hundredth one hundred twelfth'],
  ['3.05', 'three point zero five'],
  [' Dr.  Smith, 10 a.m.', 'Doctor Smith, ten a m'],
  ['the U.S.A. team', 'the U S A team'],
])('%s', (text, spoken) => {
  expect(normalizeTtsText(text)).toBe(spoken)
})
