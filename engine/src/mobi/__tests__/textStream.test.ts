/*
 * Checks which records TextStream loads, and in which order, for ranges asked for at once. The
 * stream is fed from a string of twenty letters, and every load is logged so that a test can
 * compare the sequence with what it expects.
 */
import { expect, test } from 'vitest'
import { TextStream } from '../textStream'

const TEXT = 'abcdefghijklmnopqrst'

/** Ten records of two letters; the earlier ones take longer to arrive. */
function makeStream(length?: number) {
  const loaded: number[] = []
  const loadText = async (index: number) => {
    loaded.push(index)
    await new Promise((resolve) => setTimeout(resolve, 10 - index))
    return new TextEncoder().encode(TEXT.slice(index * 2, index * 2 + 2))
  }
  const stream = new TextStream({ loadText, numTextRecords: 10, length })
  const read = async (start: number, end: number) =>
    new TextDecoder().decode(await stream.read(start, end))
  return { loaded, read }
}

test('unpacks from the nearer end, in order, whatever is asked for at once', async () => {
  const { loaded, read } = makeStream(TEXT.length)
  const ranges = [
    [15, 17],
    [1, 4],
    [13, 20],
    [2, 6],
    [0, 20],
  ] as const
  const texts = await Promise.all(ranges.slice(0, 4).map(([start, end]) => read(start, end)))
  expect(texts).toEqual(ranges.slice(0, 4).map(([start, end]) => TEXT.slice(start, end)))
  // With 20 letters in 10 records, 15 to 17 takes 9, 8 and 7 from the back, and 1 to 4 takes 0 and
  // 1 from the front; the later ranges add just 6 and 2.
  expect(loaded).toEqual([9, 8, 7, 0, 1, 6, 2])
  expect(await read(0, 20)).toBe(TEXT)
})

test('reads from the front when the length is unknown or too short, and ends with the text', async () => {
  for (const length of [undefined, 5]) {
    const { loaded, read } = makeStream(length)
    expect(await read(15, 99)).toBe(TEXT.slice(15))
    expect(loaded).toHaveLength(10)
    expect(loaded[0]).toBe(0)
  }
})
