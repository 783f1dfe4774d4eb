/*
 * Pins down when a capitalised word keeps its capitals and when the sentence around it shows an
 * ordinary lower-case word.
 */
import { expect, test } from 'vitest'
import { plainSpelling } from '../plainSpelling'

// Rows for one word differ mainly in the sentence: in all-capital lines US stays after THE but
// turns into "us" after TOLD, so neither the word nor the capitals of the line decide alone.
test.each([
  ['US', 'He moved to the US.', 'US'],
  ['US', 'HE TOLD US', 'us'],
  ['US', '“US TROOPS LEAVE”', 'US'],
  ['US', 'TROOPS LEAVE THE US', 'US'],
  ['WHO', 'WHO STOLE THE TARTS?', 'who'],
  ['NATO', 'NATO MEETS IN PARIS', 'NATO'],
  ['US', 'US', 'US'],
  ['May', 'They came in May the year before.', 'May'],
  ['May', '“May I come in?” she asked.', 'may'],
  ['May', 'May was warm.', 'May'],
  ['Miss', 'Miss Bennet smiled.', 'Miss'],
  ['Miss', 'Hurry up! Miss this train and you will wait.', 'miss'],
  ['Fed', 'Fed to the lions, they died singing.', 'fed'],
  ['Fed', 'How We Fed the Baby', 'fed'],
  ['FED', 'WHO FED THE CAT?', 'fed'],
  ['Fed', 'Why the Fed Matters', 'Fed'],
  ['Fed', 'Fed officials met.', 'Fed'],
  ['Fed', 'Fed signals three cuts this year', 'Fed'],
  ['FED', 'FED RAISES RATES', 'FED'],
  ['Who', 'Who was it?', 'Who'],
])('"%s" in "%s" is "%s"', (word, sentence, spelling) => {
  expect(plainSpelling(word, sentence)).toBe(spelling)
})
