/** How a chapter's text runs. */
export interface Writing {
  vertical: boolean
  rtl: boolean
  /** The computed writing mode, such as "vertical-rl". */
  mode: string
}

/**
 * Reads computed styles, so `render` asks again once the book's media queries are answered.
 */
export function getDirection(doc: Document): Writing {
  const { body, documentElement: root } = doc
  const style = doc.defaultView?.getComputedStyle(body ?? root)
  const mode = style?.writingMode || 'horizontal-tb'
  if (!body) return { vertical: false, rtl: false, mode: 'horizontal-tb' }
  return {
    vertical: mode === 'vertical-rl' || mode === 'vertical-lr',
    rtl: body.dir === 'rtl' || style?.direction === 'rtl' || root.dir === 'rtl',
    mode,
  }
}

/**
 * Leaves `mode` out: "vertical-rl" and "vertical-lr" count as the same when `rtl` agrees, since
 * both give `vertical` true.
 */
export function sameDirection(a: Writing, b: Writing): boolean {
  return a.vertical === b.vertical && a.rtl === b.rtl
}
