import { type CfiLevel, isCfiRange, type ParsedCfi } from './model'
import { parse } from './parse'
import { collapse } from './range'

/**
 * −1, 0 or 1 by reading order; a range follows the point at its own start. Fails when one CFI goes
 * on into a further document and is equal up to there, since neither then comes first.
 */
export function compare(a: string | ParsedCfi, b: string | ParsedCfi): number {
  const left = typeof a === 'string' ? parse(a) : a
  const right = typeof b === 'string' ? parse(b) : b
  if (isCfiRange(left) || isCfiRange(right)) {
    return (
      compare(collapse(left), collapse(right)) ||
      compare(collapse(left, true), collapse(right, true))
    )
  }
  for (let level = 0; level < Math.max(left.length, right.length); level += 1) {
    const leftLevel = left[level]
    const rightLevel = right[level]
    if (!leftLevel || !rightLevel) throw new Error('CFIs of unequal depth cannot be compared')
    const order = compareLevels(leftLevel, rightLevel)
    if (order) return order
  }
  return 0
}

function compareLevels(a: CfiLevel, b: CfiLevel): number {
  const length = Math.max(a.length, b.length)
  for (let position = 0; position < length; position += 1) {
    const left = a[position]
    const right = b[position]
    if (!left) return -1
    if (!right) return 1
    const order =
      compareNumbers(left.index, right.index) ||
      (position === length - 1 ? compareNumbers(left.offset, right.offset) : 0)
    if (order) return order
  }
  return 0
}

/** A number that is missing, or was written without digits, equals any other. */
function compareNumbers(a = Number.NaN, b = Number.NaN): number {
  if (a < b) return -1
  return a > b ? 1 : 0
}
