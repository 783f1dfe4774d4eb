/**
 * Adds up iterables such as a map's values, with 0 for an empty one, and rounds numbers and
 * percentages.
 */
export function sum(values: Iterable<number>): number {
  let total = 0
  for (const value of values) total += value
  return total
}

export function roundTo(value: number, decimals: number): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale
}

/** With one decimal; 0 of nothing is 0. */
export function percentOf(part: number, whole: number): number {
  // 1 of 3 is 333.3 before rounding, then 333, then 33.3.
  return whole > 0 ? Math.round((part / whole) * 1000) / 10 : 0
}
