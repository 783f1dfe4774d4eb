/*
 * Compares the characters of each column in the live track with those of a card cloned from the
 * column's range. Characters are matched by stream offset: number k of the card belongs to number
 * S + k of the chapter. Source positions are read once, with the track at scroll 0, and serve all
 * pages; each card is then built, read and removed before the next. Horizontal positions count
 * from each side's own column edge, vertical ones are compared as they are. A column without a
 * range yields an error entry, so the index of a result stays its page number.
 */
import { isText } from '../../src/shared/nodeKinds'
import { buildStream, type PlacedChar, placeChars, pointToStreamOffset } from '../textStream'
import { largest, round, showLineFeeds } from './report'
import { buildCard, M, PAGE_H, SLOT_LEFT, type Stage, TOL } from './stage'

export type MeasuredPage = ReturnType<typeof measureClone>
/**
 * Told apart by `'error' in page`; a measured page has no such key.
 */
export type PageResult = MeasuredPage | { page: number; error: string }

/** One character on both sides; `dx` counts from the left edge of each side's own column. */
interface Pair {
  source: PlacedChar
  clone: PlacedChar
  /**
   * Positive when the clone stands too far right, or for `dy` too low.
   */
  dx: number
  dy: number
}

export function measureAllColumns(stage: Stage): PageResult[] {
  // The overlay scrolls the track, which would shift every source character by whole steps.
  stage.root.scrollLeft = 0
  const chars = placeChars(stage.stream)
  return stage.ranges.map((range, page) =>
    range ? measureClone(stage, chars, range, page) : { page, error: 'range 为空' },
  )
}

/**
 * Offsets in the chapter stream, start included and end excluded.
 */
export function streamBounds({ stream }: Stage, range: Range): { S: number; E: number } {
  return {
    S: pointToStreamOffset(stream, range.startContainer, range.startOffset),
    E: pointToStreamOffset(stream, range.endContainer, range.endOffset),
  }
}

/** The text around a point, with a pointer at it. */
export function textAround({ data }: Text, offset: number, reach: number): string {
  // Without the clamp a negative start would count from the end of the text. For "abcdef", offset
  // 2 and reach 3 the start is 0, not -1, and the result is "ab▸cde".
  return `${data.slice(Math.max(0, offset - reach), offset)}▸${data.slice(offset, offset + reach)}`
}

/** Compares a column, character by character, with the card that is cloned from it. */
function measureClone(stage: Stage, chars: PlacedChar[], range: Range, page: number) {
  const { geo, stream } = stage
  // `startsWith` treats a negative position as 0, so `streamMatch` below tests S separately;
  // otherwise a bad start could match the opening of the chapter.
  const { S, E } = streamBounds(stage, range)
  const colX = geo.contentLeft + page * geo.step
  // Tests one point of the character, with 1px of slack at the sides and 2px above and below: y
  // may run from 26 to 794 on a page 820 high with margins of 28.
  const isInWindow = ({ x, y }: PlacedChar) =>
    x >= colX - 1 && x <= colX + geo.colW + 1 && y >= M.top - 2 && y <= PAGE_H - M.bottom + 2
  // `inWindow` goes by position alone, `inRange` by offset alone. Only characters in both become
  // sources; the rest of the range is counted in `outOfWin` and not compared.
  const inWindow = chars.filter(isInWindow)
  const inRange = chars.filter(({ offset }) => offset >= S && offset < E)
  const sources = new Map(inRange.filter(isInWindow).map((char) => [char.offset, char]))

  const card = inspectCard(stage, range)
  const pairs = card.chars.flatMap((clone): Pair[] => {
    // The card's stream starts at 0. With S = 503, its character 2 is looked up at 505; one that
    // has no source in the window is skipped.
    const source = sources.get(S + clone.offset)
    if (!source) return []
    // With a card edge of 17 and a column edge of 410, a clone at 20 and a source at 413 both
    // stand 3px in, so dx is 0.
    return [{ source, clone, dx: clone.x - card.left - (source.x - colX), dy: clone.y - source.y }]
  })
  // A deviation of exactly TOL still passes.
  const excesses = pairs.filter(({ dx, dy }) => Math.abs(dx) > TOL || Math.abs(dy) > TOL)
  const dxs = pairs.map(({ dx }) => dx)
  const dys = pairs.map(({ dy }) => dy)

  return {
    page,
    srcChars: sources.size,
    outOfWin: inRange.length - sources.size,
    compared: pairs.length,
    maxDx: round(largest(dxs), 2),
    maxDy: round(largest(dys), 2),
    avgAbsDx: meanMagnitude(dxs),
    avgAbsDy: meanMagnitude(dys),
    over: excesses.length,
    // By its beginning alone, a card that has lost its last lines would match.
    streamMatch: S >= 0 && stream.text.startsWith(card.text, S) && card.text.length >= E - S,
    S,
    E,
    win: {
      min: inWindow[0]?.offset ?? null,
      max: inWindow.at(-1)?.offset ?? null,
      count: inWindow.length,
    },
    rangeBounds: {
      start: { ...describePoint(range.startContainer, range.startOffset, ''), S },
      end: { ...describePoint(range.endContainer, range.endOffset, '…'), E },
    },
    anchor: card.anchor,
    first: pairs[0] ? describePair(pairs[0]) : null,
    firstBlock: card.firstBlock,
    ySpan: {
      src: spanOf(pairs.map(({ source }) => source.y)),
      cl: spanOf(pairs.map(({ clone }) => clone.y)),
    },
    dyTop: mostFrequent(dys),
    boundary: { start: pathOf(range.startContainer), end: pathOf(range.endContainer) },
    head8: pairs.slice(0, 8).map(describePair),
    worst: excesses
      .sort((a, b) => deviationOf(b) - deviationOf(a))
      .slice(0, 12)
      .map((pair) => ({ ...describePair(pair), ...locate(pair, stream.text, card.text.length) })),
  }
}

/** Builds the card of a range, reads everything off it and removes it again. */
function inspectCard(stage: Stage, range: Range) {
  // The card has to stay mounted until positions and computed styles are read, as a detached
  // element has no layout.
  const card = buildCard(stage, range)
  const content = card.__contentEl
  const stream = buildStream(content)
  // An absent or non-numeric inline `left` parses to NaN, and SLOT_LEFT is used instead.
  const left = Number.parseFloat(content.style.left)
  const facts = {
    text: stream.text,
    chars: placeChars(stream),
    left: Number.isNaN(left) ? SLOT_LEFT : left,
    firstBlock: content.firstElementChild && describeBlock(content.firstElementChild),
    anchor: card.__anchorTrace,
  }
  card.remove()
  return facts
}

function describeBlock(block: Element) {
  // Copied out as strings at once: the style object is live and would lose its values when the
  // card is removed.
  const { marginTop, textIndent } = getComputedStyle(block)
  return { tag: block.tagName, marginTop, indent: textIndent }
}

function describePair({ source, clone, dx, dy }: Pair) {
  return {
    ch: clone.ch,
    srcOff: source.offset,
    dx: round(dx, 2),
    dy: round(dy, 2),
    src: [round(source.x, 1), round(source.y, 1)],
    cl: [round(clone.x, 1), round(clone.y, 1)],
  }
}

function locate({ source, clone }: Pair, chapterText: string, cloneLength: number) {
  const context = chapterText.slice(Math.max(0, source.offset - 8), source.offset + 8)
  // The test for offset 0 comes last and wins, so a card of a single character reports the page
  // start, not the page end.
  const laterEdge = clone.offset === cloneLength - 1 ? '页尾' : '段中'
  return { context: showLineFeeds(context), edge: clone.offset === 0 ? '页首' : laterEdge }
}

/**
 * `opening` marks text that runs on from before the excerpt. Nodes without a tag name, such as
 * comments, show "?".
 */
function describePoint(node: Node, offset: number, opening: string) {
  const container = isText(node)
    ? `text:「${opening}${textAround(node, offset, 4)}」`
    : `${(node as Element).tagName ?? '?'}#${offset}`
  return { container, offset }
}

/**
 * Tag names from below the body down to the node: text inside a list item gives "ul>li". Text
 * directly in the body has no tags and gets a label of its own.
 */
function pathOf(node: Node): string {
  const tags: string[] = []
  let element = isText(node) ? node.parentElement : (node as Element)
  for (; element && element.localName !== 'body'; element = element.parentElement) {
    tags.unshift(element.localName)
  }
  return tags.join('>') || (isText(node) ? '(body 直属文本)' : '')
}

function deviationOf({ dx, dy }: Pair): number {
  return Math.abs(dx) + Math.abs(dy)
}

function meanMagnitude(values: number[]): number {
  const total = values.reduce((sum, value) => sum + Math.abs(value), 0)
  // An empty list divides by 1 and gives 0 instead of NaN.
  return round(total / (values.length || 1), 3)
}

function spanOf(values: number[]): number[] | null {
  return values.length ? [Math.min(...values), Math.max(...values)].map(Math.round) : null
}

/** The five commonest values to the half pixel, such as "0px×412 0.5px×3". */
function mostFrequent(values: number[]): string {
  const counts = new Map<number, number>()
  for (const value of values) {
    // 0.2 falls into 0 and 0.3 into 0.5. A small negative value rounds to -0, which a Map stores
    // under the same key as 0.
    const bucket = Math.round(value * 2) / 2
    counts.set(bucket, (counts.get(bucket) ?? 0) + 1)
  }
  return [...counts]
    .sort(([, a], [, b]) => b - a)
    .slice(0, 5)
    .map(([bucket, count]) => `${bucket}px×${count}`)
    .join(' ')
}
