/*
 * Pins down how a batch's colour and figure follow from its source, direction and net change, and
 * how an unknown kind is labelled.
 */
import { expect, test } from 'vitest'
import { batchColor, formatBatchChange, vocabLogKind } from '../batchDisplay'

// Each row gives a description, the batch's fields, then the expected colour and text. The count
// is 7 throughout, which is where "✓ 7" comes from.
test.each([
  ['a new test may lower the estimate', 'mle_test', 'mle_test', -1, -50, '--primary', '-50'],
  ['a confirmed word was known before', 'review', 'reMastered', 1, 12, '--primary', '+12'],
  ['a forgotten word is a loss', 'review', 'again', -1, -3, '--rose', '-3'],
  ['nothing moved', 'mle_test', 'mle_test', 0, 0, '--primary', '✓ 7'],
  ['a number that a backup lacked is 0', 'review', 'again', -1, null as never, '--primary', '0'],
  ['a first test is no gain', 'mle_test', 'mle_test', 1, 7, '--primary', '7', '{"from":0,"to":7}'],
] as const)('%s', (_, source, changeType, direction, netChange, color, text, meta?: string) => {
  const batch = { source, changeType, direction, netChange, count: 7, meta }
  expect([batchColor(batch), formatBatchChange(batch)]).toEqual([color, text])
})

// "constructor" is a name that plain objects inherit, so a careless lookup would find something
// there.
test('a kind of change from a newer release goes by its own name', () => {
  expect(vocabLogKind('constructor').label).toBe('constructor')
})
