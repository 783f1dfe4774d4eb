/*
 * Draws the placeholders of two statistics screens from fixed shapes, without state or data.
 * StatsSkeleton stacks five cards through StatsSkeletonSection, which puts a title block above
 * whatever it is given, and fills them with figures, bars, a ring, rows and a field of cells.
 * SkeletonBars is also exported, so its props have to serve callers outside this screen.
 * ReviewStatsSkeleton builds its two cards directly, as they have no such title.
 */
import type { ReactNode } from 'react'
import {
  Across,
  AtEnd,
  Down,
  repeat,
  SkeletonBlock,
  SkeletonCard,
  SkeletonPage,
  SkeletonRing,
} from './blocks'

/**
 * The tallest bar, 88, stays below the boxHeight of 100 that StatsSkeleton passes along;
 * SkeletonBars doesn't scale or clip, so a larger value here needs a larger box.
 */
const REVIEW_BARS = [42, 68, 55, 82, 46, 74, 60, 88, 52, 70]

/**
 * The six blocks beside the ring fall into two equal columns, so they make three lines. In the
 * section of five rows, flex: 1 gives the long bar the space that the blocks of 42, 26 and 32
 * leave.
 */
export function StatsSkeleton() {
  return (
    <SkeletonPage>
      <StatsSkeletonSection titleWidth={64}>
        <Across style={{ justifyContent: 'space-around' }}>
          <StatsSkeletonFigure />
          <i style={{ width: 1, height: 40, background: 'var(--separator-soft)' }} />
          <StatsSkeletonFigure />
        </Across>
      </StatsSkeletonSection>
      <StatsSkeletonSection titleWidth={64}>
        <SkeletonBars heights={REVIEW_BARS} boxHeight={100} />
      </StatsSkeletonSection>
      <StatsSkeletonSection titleWidth={64}>
        <Across gap={20}>
          <SkeletonRing size={120} inset={26} />
          <Down gap={14}>
            <span className="sk-buttons" style={{ gridTemplateColumns: '1fr 1fr', rowGap: 14 }}>
              {repeat(6, (row) => (
                <SkeletonBlock key={row} w="80%" h={12} />
              ))}
            </span>
            <SkeletonBlock w={80} h={10} />
          </Down>
        </Across>
      </StatsSkeletonSection>
      <StatsSkeletonSection titleWidth={48}>
        {repeat(5, (row) => (
          <Across key={row} gap={10}>
            <SkeletonBlock w={42} h={11} />
            <SkeletonBlock w={26} h={11} />
            <SkeletonBlock w="100%" h={6} r={3} style={{ flex: 1 }} />
            <SkeletonBlock w={32} h={11} />
          </Across>
        ))}
      </StatsSkeletonSection>
      <StatsSkeletonSection titleWidth={80}>
        <span className="sk-cells">
          {repeat(84, (cell) => (
            <SkeletonBlock key={cell} w="100%" h={12} r={3} />
          ))}
        </span>
      </StatsSkeletonSection>
    </SkeletonPage>
  )
}

function StatsSkeletonSection({
  titleWidth,
  children,
}: {
  titleWidth: number
  children: ReactNode
}) {
  return (
    <SkeletonCard gap={16}>
      <SkeletonBlock w={titleWidth} h={10} />
      {children}
    </SkeletonCard>
  )
}

/**
 * With width auto a figure is only as wide as its wider block, 72, which leaves the caller's
 * space-around something to distribute on both sides of the separator.
 */
function StatsSkeletonFigure() {
  return (
    <Down style={{ width: 'auto', justifyItems: 'center' }}>
      <SkeletonBlock w={72} h={26} />
      <SkeletonBlock w={52} h={11} />
    </Down>
  )
}

interface SkeletonBarsProps {
  heights: readonly number[]
  boxHeight: number
  gap?: number
}

/** Bars of a chart, standing on one line. */
export function SkeletonBars({ heights, boxHeight, gap }: SkeletonBarsProps) {
  // Bars are keyed by position because two heights may be equal. An omitted gap stays undefined,
  // which React doesn't write into the style, so the stylesheet decides it then.
  return (
    <span className="sk-bars" style={{ height: boxHeight, gap }}>
      {heights.map((height, at) => (
        <SkeletonBlock key={at} w="100%" h={height} r={3} />
      ))}
    </span>
  )
}

/**
 * The seven rows of 38 pixels come to 266, and paddingBlock adds 8 above and 8 below them.
 */
export function ReviewStatsSkeleton() {
  return (
    <SkeletonPage>
      <SkeletonCard gap={14}>
        <SkeletonBlock w={168} h={15} />
        <Across>
          <SkeletonBlock w={26} h={13} />
          <SkeletonBlock w={64} h={22} />
        </Across>
        <SkeletonBlock w="100%" h={47} r="var(--radius-full)" />
      </SkeletonCard>
      <SkeletonCard flush style={{ paddingBlock: 8 }}>
        {repeat(7, (row) => (
          <Across key={row} style={{ height: 38 }}>
            <SkeletonBlock w={16} h={12} />
            <SkeletonBlock w="52%" h={15} />
            <SkeletonBlock w={34} h={12} />
            <SkeletonBlock w={28} h={11} />
            <AtEnd>
              <SkeletonBlock w={30} h={11} />
            </AtEnd>
          </Across>
        ))}
      </SkeletonCard>
    </SkeletonPage>
  )
}
