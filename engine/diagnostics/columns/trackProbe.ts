/*
 * Finds out where characters land when the track is moved by a transform, measured against a plain
 * scroll of one step. Most probes follow one path: reset the track, move it, take a snapshot of
 * the slot, and compare it with another by stream offset. Cards are followed by their first
 * character instead. All probes move the same live track, so they must run one after another, and
 * each starts with a reset because the one before may leave its transform on.
 */
import type { ColumnCard } from '../../src/column-clone'
import { nextFrame } from '../../src/paginator/animation'
import { buildStream, type PlacedChar, placeChars } from '../textStream'
import { largest, round } from './report'
import { buildCard, PAGE_W, type Stage, TOL } from './stage'

export type ProbeResults = Awaited<ReturnType<typeof runProbe>>
export type SnapshotDiff = ReturnType<typeof diffMaps>

/** The characters that stand in the page's slot, by stream offset. */
type Snapshot = Map<number, PlacedChar>

/** Moves the track in every way a gesture could, and compares each with a scroll of one step. */
export async function runProbe(stage: Stage) {
  const { root, geo } = stage
  const startedAt = performance.now()
  root.scrollLeft = 0
  const baseline = snapBand(stage)
  root.scrollLeft = geo.step
  const scrolled = snapBand(stage)
  // The order of these properties is the order of the probes. `scrollLeft` has to be read before
  // the first probe resets it, and T6 has to follow T5, which ends with the track back at 0, where
  // the baseline was taken.
  return {
    baseline: { chars: baseline.size },
    scrollRef: { chars: scrolled.size, scrollLeft: root.scrollLeft },
    T2_htmlTransform: probeRootTransform(stage, scrolled),
    ...probeCardDrag(stage),
    ...(await probeSwap(stage, scrolled)),
    ...probeGesture(stage, scrolled),
    T5_bodyTransform: probeBodyTransform(stage, scrolled),
    T6_restore: diffMaps(baseline, snapBand(stage)),
    elapsedMs: Math.round(performance.now() - startedAt),
    geo: {
      contentLeft: round(geo.contentLeft, 3),
      colW: round(geo.colW, 3),
      step: round(geo.step, 4),
    },
    pages: stage.ranges.length,
  }
}

/** Shifts the root or the body one page to the left. */
export function applyTransform({ geo }: Stage, element: HTMLElement): void {
  // Uses the measured step. It replaces an inline transform and does not add to it, so a second
  // call moves nothing further.
  element.style.transform = `translateX(${-geo.step}px)`
}

/** Removes the transforms and scrolls, in one task. */
export function resetTrack({ doc, root }: Stage, scrollLeft = 0): void {
  root.style.transform = ''
  doc.body.style.transform = ''
  root.scrollLeft = scrollLeft
}

function probeRootTransform(stage: Stage, scrolled: Snapshot) {
  const { root } = stage
  resetTrack(stage)
  applyTransform(stage, root)
  // Everything is read while the transform is on; the next probe takes it off.
  return {
    ...diffMaps(scrolled, snapBand(stage)),
    deRectLeft: round(root.getBoundingClientRect().left, 2),
    scrollLeftReadback: root.scrollLeft,
  }
}

/** A transformed root may become the containing block of fixed cards and take them along. */
function probeCardDrag(stage: Stage) {
  resetTrack(stage)
  const card = buildTopCard(stage)
  // The resting places must be read before the transform, as they are the zero for both shifts
  // below.
  const restingX = firstCloneCharX(card)
  const restingLeft = card.getBoundingClientRect().left
  applyTransform(stage, stage.root)
  const T3a_dragExistingClone = {
    dxChar: shiftOf(card, restingX, 2),
    dxCard: round(card.getBoundingClientRect().left - restingLeft, 2),
    expect: '-STEP=被拖走(需补偿) / 0=钉住(免补偿)',
  }
  card.remove()

  // Built with the transform already on, but measured against the first card's resting place: 0
  // means that both stand in the same spot.
  const lateCard = buildTopCard(stage)
  const T3b_buildUnderTransform = {
    firstCharX: firstCloneCharX(lateCard),
    dxVsBase0: shiftOf(lateCard, restingX, 2),
    cardLeft: round(lateCard.getBoundingClientRect().left, 2),
  }
  lateCard.remove()
  return { T3a_dragExistingClone, T3b_buildUnderTransform }
}

async function probeSwap(stage: Stage, scrolled: Snapshot) {
  resetTrack(stage)
  applyTransform(stage, stage.root)
  const pre = snapBand(stage)
  // Nothing is awaited between the two snapshots, so the browser cannot paint in between, and any
  // shift comes from the swap itself.
  resetTrack(stage, stage.geo.step)
  const post = snapBand(stage)
  // Once a frame has passed, a further snapshot shows whether the new position drifts.
  await nextFrame()
  return {
    T4_swapSameTask: { ...diffMaps(post, pre), postVsScrollRef: diffMaps(scrolled, post) },
    T4_rafCheck: diffMaps(post, snapBand(stage)),
  }
}

/** Card, transform, compensation, commit: the order of a real gesture. */
function probeGesture(stage: Stage, scrolled: Snapshot) {
  const { step } = stage.geo
  resetTrack(stage)
  const card = buildTopCard(stage)
  const restingX = firstCloneCharX(card)
  applyTransform(stage, stage.root)
  // Cancels the root's shift if the card is carried along: with a step of 393, -393 + 393 = 0. A
  // card that stays pinned would show the full step as its net shift.
  card.style.left = `${step}px`
  const T7_topCompensated = { dxNet: shiftOf(card, restingX, 3) }
  // The card is still mounted but does not count here, because the stage's stream was built from
  // the body alone.
  const T7_realBottom = diffMaps(scrolled, snapBand(stage))
  resetTrack(stage, step)
  card.remove()
  return { T7_topCompensated, T7_realBottom, T7_commit: diffMaps(scrolled, snapBand(stage)) }
}

function probeBodyTransform(stage: Stage, scrolled: Snapshot): SnapshotDiff {
  resetTrack(stage)
  applyTransform(stage, stage.doc.body)
  // Taken before the reset, which would put the characters back.
  const transformed = snapBand(stage)
  resetTrack(stage)
  return diffMaps(scrolled, transformed)
}

function buildTopCard(stage: Stage): ColumnCard {
  // Needs a range in the first column; the `!` checks nothing at run time.
  return buildCard(stage, stage.ranges[0]!)
}

function firstCloneCharX(card: ColumnCard): number | null {
  const [first] = placeChars(buildStream(card.__contentEl))
  return first ? round(first.x, 2) : null
}

function shiftOf(card: ColumnCard, restingX: number | null, decimals: number): number | null {
  const x = firstCloneCharX(card)
  // Null stands for a card without characters and is passed on, so that it is not mistaken for a
  // shift of 0.
  return x === null || restingX === null ? null : round(x - restingX, decimals)
}

function snapBand({ stream }: Stage): Snapshot {
  // The full page width with 2px of slack, so -2 to 395. Height is not tested.
  const inBand = placeChars(stream).filter(({ x }) => x >= -2 && x <= PAGE_W + 2)
  return new Map(inBand.map((char) => [char.offset, char]))
}

/**
 * Shifts are b minus a, for shared offsets only. With 400 characters in a, 398 in b and 397
 * shared, `onlyA` is 3 and `onlyB` 1. Snapshots that share nothing give zero shifts, so the counts
 * have to be read with them.
 */
function diffMaps(a: Snapshot, b: Snapshot) {
  const shifts = [...a.values()].flatMap(({ offset, x, y }) => {
    const other = b.get(offset)
    return other ? [{ dx: other.x - x, dy: other.y - y }] : []
  })
  return {
    maxDx: round(largest(shifts.map(({ dx }) => dx)), 3),
    maxDy: round(largest(shifts.map(({ dy }) => dy)), 3),
    over: shifts.filter(({ dx, dy }) => Math.abs(dx) > TOL || Math.abs(dy) > TOL).length,
    onlyA: a.size - shifts.length,
    onlyB: b.size - shifts.length,
  }
}
