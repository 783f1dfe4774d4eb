type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** An element can be broken into several boxes, all of which come before those of its text. */
const MAX_PIECES = 4
const ROUNDING = 0.5

/**
 * The boxes of the text and the pictures in a range. Browsers also report the elements that lie wholly
 * within it, such as marked words, as boxes around their contents.
 */
export function innerBoxes<T extends Box>(boxes: Iterable<T>): T[] {
  const all = [...boxes]
  return all.filter(
    (box, i) => !all.slice(i + 1, i + 1 + MAX_PIECES).some((next) => isInside(next, box)),
  )
}

function isInside(inner: Box, outer: Box): boolean {
  return (
    inner.left >= outer.left - ROUNDING &&
    inner.right <= outer.right + ROUNDING &&
    inner.top >= outer.top - ROUNDING &&
    inner.bottom <= outer.bottom + ROUNDING &&
    inner.right > inner.left
  )
}
