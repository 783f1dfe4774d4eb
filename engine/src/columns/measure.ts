/** The columns of a chapter as they are laid out, in its viewport coordinates. */
interface MeasuredColumns {
  /** Left edge of the first column. */
  left: number
  width: number
}

/**
 * The real columns differ from the computed ones by a fraction of a pixel, because layout rounds to
 * device pixels, and that adds up over a chapter. Nothing when the layout is not the expected one.
 */
export function measureColumns(doc: Document, expectedWidth: number): MeasuredColumns | null {
  const root = doc.documentElement
  if (!root || !doc.body) return null
  const { left } = doc.body.getBoundingClientRect()
  const width = root.getBoundingClientRect().width - 2 * (left + root.scrollLeft)
  return width > 50 && Math.abs(width - expectedWidth) <= 2 ? { left, width } : null
}
