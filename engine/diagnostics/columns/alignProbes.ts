import { extractColumnRanges } from '../../src/column-extract'
import { isText } from '../../src/shared/nodeKinds'
import { placeChars } from '../textStream'
import { streamBounds, textAround } from './measureClone'
import { round, showLineFeeds } from './report'
import { COL_W_FLOAT, COL_W_TRUNC, GAP, PAGE_H, PAGE_W, STEP, type Stage } from './stage'

/**
 * Stream offsets in the sample: the first two characters of the heading, two line starts in column 1,
 * and a line start in each later column. Their x is the real origin of the column.
 */
const PROBE_OFFSETS = [1, 2, 503, 524, 902, 1433, 1806]

/** The characters around the first column break, or from `?fx0=` to `?fx1=`, and all text nodes. */
export function forensic({ root, stream }: Stage) {
  const query = new URLSearchParams(location.search)
  const fx0 = Number(query.get('fx0') ?? 440)
  const fx1 = Number(query.get('fx1') ?? 700)
  const chars = placeChars(stream)
    .filter(({ offset }) => offset >= fx0 && offset < fx1)
    .map(({ offset, ch, x, y }) => ({ off: offset, ch, x: round(x, 1), y: round(y, 1) }))
  const nodes = stream.nodes.map(({ node, start }) => ({
    start,
    end: start + node.length,
    text: showLineFeeds(node.data.slice(0, 18)),
  }))
  return { chars, nodes, fx0, fx1, padLeft: padLeftOf(root), STEP, COL_W_TRUNC }
}

/** Bounds that differ from the report's mean that layout has changed, or that scrolling matters. */
export function reextract(stage: Stage) {
  const { scrollLeft } = stage.root
  const ranges = extractColumnRanges(stage.doc, {
    pageCount: stage.ranges.length,
    startX: padLeftOf(stage.root) - scrollLeft,
    columnWidth: COL_W_FLOAT,
    gap: GAP,
  })
  return ranges.map((range) => {
    if (!range) return null
    const { startContainer: node, startOffset: offset } = range
    const container = isText(node) ? `text「${textAround(node, offset, 3)}」` : node.nodeName
    return { ...streamBounds(stage, range), startDesc: `${container}@${offset}`, scrollLeft }
  })
}

/** The frame's real sizes beside the assumed ones. */
export function geometry({ doc, root, stream }: Stage) {
  const chars = placeChars(stream)
  const placeOf = (offset: number) => {
    const char = chars.find((char) => char.offset === offset)
    return char ? { x: round(char.x, 2), y: round(char.y, 2) } : null
  }
  return {
    innerWidth: doc.defaultView!.innerWidth,
    deClientWidth: root.clientWidth,
    deRectWidth: round(root.getBoundingClientRect().width, 2),
    scrollWidth: root.scrollWidth,
    padLeftCss: getComputedStyle(root).paddingLeft,
    probeChars: Object.fromEntries(PROBE_OFFSETS.map((offset) => [offset, placeOf(offset)])),
    assumed: {
      padLeft: round(padLeftOf(root), 2),
      STEP,
      COL_W_TRUNC,
      COL_W_FLOAT: round(COL_W_FLOAT, 2),
      GAP: round(GAP, 2),
      PAGE_W,
      PAGE_H,
    },
  }
}

function padLeftOf(root: Element): number {
  return Number.parseFloat(getComputedStyle(root).paddingLeft)
}
