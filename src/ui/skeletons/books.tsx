import type { ReactNode } from 'react'
import {
  Across,
  AtEnd,
  Down,
  repeat,
  SkeletonBlock,
  SkeletonCard,
  SkeletonDock,
  SkeletonPage,
  SkeletonRing,
} from './blocks'
import { SkeletonBars } from './stats'

/**
 * The dock is a sibling of the page, because `SkeletonPage` puts its children into the scrolling
 * column's markup and the bar does not belong there. `flex: 'none'` keeps the cover at 96 px when
 * the lines beside it need room. The ring of 172 px with an inset of 22 leaves a hole of 172 - 2 ×
 * 22 = 128 px.
 */
export function BookDetailSkeleton() {
  return (
    <>
      <SkeletonPage>
        <Across gap={20} style={{ alignItems: 'flex-start', padding: '4px 4px 8px' }}>
          <SkeletonBlock w={96} h={128} style={{ flex: 'none' }} />
          <Down gap={10}>
            <SkeletonBlock w="72%" h={20} />
            <SkeletonBlock w="40%" h={13} />
            <Across gap={8}>
              <SkeletonBlock w={34} h={14} />
              <SkeletonBlock w="58%" h={8} />
            </Across>
            <Across style={{ justifyContent: 'space-between' }}>
              <SkeletonBlock w={52} h={11} />
              <SkeletonBlock w={36} h={11} />
            </Across>
            <SkeletonBlock w="100%" h={6} r={3} />
            <SkeletonBlock w="44%" h={11} />
          </Down>
        </Across>
        <SkeletonCard>
          <SkeletonBlock w={48} h={16} />
          <Across>
            <Down>
              <SkeletonBlock w={100} h={36} />
              <SkeletonBlock w={72} h={12} />
            </Down>
            <AtEnd>
              <SkeletonBlock w={80} h={14} />
              <SkeletonBlock w={54} h={20} />
              <SkeletonBlock w={48} h={13} />
            </AtEnd>
          </Across>
          <SkeletonBlock w="86%" h={13} />
        </SkeletonCard>
        <SkeletonCard>
          <SkeletonBlock w={72} h={16} />
          <SkeletonBlock w="82%" h={11} />
          <Across gap={20}>
            <SkeletonRing size={172} inset={22} />
            <Down gap={14}>
              {repeat(5, (row) => (
                <Across key={row} gap={8}>
                  <SkeletonBlock w={8} h={8} r="50%" />
                  <SkeletonBlock w={54} h={12} />
                  <AtEnd>
                    <SkeletonBlock w={38} h={12} />
                  </AtEnd>
                </Across>
              ))}
            </Down>
          </Across>
        </SkeletonCard>
        <SkeletonCard>
          <Pair left={[64, 16]} right={[64, 13]} />
          <SkeletonBlock w={56} h={13} />
          <SkeletonBlock w="72%" h={14} />
          <SkeletonBlock w="46%" h={12} />
          <SkeletonBlock w="40%" h={12} />
          <Pair left={[56, 13]} right={[96, 15]} />
          <SkeletonBlock w="100%" h={6} r={3} />
          <Across style={{ justifyContent: 'space-around' }}>
            {repeat(4, (icon) => (
              <Down key={icon} gap={6} style={{ justifyItems: 'center' }}>
                <SkeletonBlock w={24} h={24} />
                <SkeletonBlock w={20} h={14} />
              </Down>
            ))}
          </Across>
        </SkeletonCard>
      </SkeletonPage>
      <SkeletonDock />
    </>
  )
}

/** A line with one block at each end. */
function Pair({ left, right }: { left: [number, number]; right: [number, number] }) {
  // Each tuple is width, then height: `[56, 13]` and `[96, 15]` give a small block on the left and
  // a wider, slightly taller one at the right end.
  return (
    <Across>
      <SkeletonBlock w={left[0]} h={left[1]} />
      <AtEnd>
        <SkeletonBlock w={right[0]} h={right[1]} />
      </AtEnd>
    </Across>
  )
}

/**
 * Fixed heights, so that each render draws the same bars. The tallest, 102, stays below the
 * `boxHeight` of 120 that they are drawn with; keep that in mind when changing either.
 */
const DAY_BARS = [42, 68, 55, 88, 36, 74, 60, 102, 48, 82, 58, 96, 40, 70]
/**
 * 24 bars, the tallest 92 in a box of 100. They are many, so they are drawn with a gap of only 3.
 */
const HOUR_BARS = [
  12, 8, 6, 4, 6, 10, 18, 32, 46, 52, 48, 44, 50, 56, 54, 50, 58, 68, 82, 92, 88, 68, 42, 22,
]

/**
 * The three widths of the book rows also serve as React keys, so they must differ. The lower
 * line's 72% counts from the group around it: in the row of 86% it covers about 62% of the room
 * beside the cover. That room has the cover's height of 64, which lets `alignContent` centre the
 * two lines against it.
 */
export function ReadingStatsSkeleton() {
  return (
    <SkeletonPage>
      <ReadingStatsSkeletonSection titleWidth={64}>
        <ReadingStatsSkeletonFigure />
        <ReadingStatsSkeletonFigure />
      </ReadingStatsSkeletonSection>
      <ReadingStatsSkeletonSection titleWidth={80}>
        <SkeletonBars heights={DAY_BARS} boxHeight={120} />
      </ReadingStatsSkeletonSection>
      <ReadingStatsSkeletonSection titleWidth={64}>
        {['86%', '62%', '40%'].map((width) => (
          <Across key={width}>
            <SkeletonBlock w={48} h={64} r={4} />
            <Down style={{ alignContent: 'center', height: 64 }}>
              <Down style={{ width }}>
                <SkeletonBlock w={68} h={18} />
                <SkeletonBlock w="72%" h={10} />
              </Down>
            </Down>
          </Across>
        ))}
      </ReadingStatsSkeletonSection>
      <ReadingStatsSkeletonSection titleWidth={64}>
        <SkeletonBars heights={HOUR_BARS} boxHeight={100} gap={3} />
      </ReadingStatsSkeletonSection>
    </SkeletonPage>
  )
}

/**
 * The title line is 40 px high and brings its own space, so the card's top padding is set to 0.
 * This works because `SkeletonCard` applies the given style last.
 */
function ReadingStatsSkeletonSection({
  titleWidth,
  children,
}: {
  titleWidth: number
  children: ReactNode
}) {
  return (
    <SkeletonCard style={{ paddingTop: 0 }}>
      <Across style={{ height: 40 }}>
        <SkeletonBlock w={titleWidth} h={12} />
      </Across>
      {children}
    </SkeletonCard>
  )
}

/**
 * The automatic left margin takes up the free space and pushes the number and its unit to the
 * right end. The width has to be `auto` for that: a group as wide as the line would leave no space
 * to take.
 */
function ReadingStatsSkeletonFigure() {
  return (
    <Across gap={6}>
      <SkeletonBlock w={56} h={12} />
      <Across gap={6} style={{ width: 'auto', marginLeft: 'auto' }}>
        <SkeletonBlock w={44} h={22} />
        <SkeletonBlock w={26} h={11} />
      </Across>
    </Across>
  )
}
