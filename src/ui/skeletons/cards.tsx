import {
  Across,
  AtEnd,
  Down,
  repeat,
  SkeletonBlock,
  SkeletonCard,
  SkeletonDock,
  SkeletonPage,
} from './blocks'

/**
 * The widths double as React keys, so a new one must not repeat a value in the list.
 */
const WORD_WIDTHS = [96, 72, 110, 84, 64, 100, 78, 90]

/**
 * A flush card has no gap, so the minimum height spaces the rows: 8 × 46 makes the list at least
 * 368 px high.
 */
export function DeckPageSkeleton() {
  return (
    <>
      <SkeletonPage>
        <SkeletonCard flush>
          {WORD_WIDTHS.map((width) => (
            <Across key={width} style={{ minHeight: 46 }}>
              <SkeletonBlock w={7} h={7} r="50%" />
              <SkeletonBlock w={width} h={16} />
              <AtEnd>
                <SkeletonBlock w={44} h={16} r="var(--radius-full)" />
              </AtEnd>
            </Across>
          ))}
        </SkeletonCard>
      </SkeletonPage>
      <SkeletonDock />
    </>
  )
}

/**
 * Here too the title widths are the keys and have to differ.
 */
export function DeckListSkeleton() {
  return (
    <SkeletonPage gap={12}>
      {['64%', '48%', '72%', '56%', '60%'].map((width) => (
        <SkeletonCard key={width} style={{ padding: 12 }}>
          <Across>
            <SkeletonBlock w={42} h={56} r={4} />
            <Down>
              <SkeletonBlock w={width} h={16} />
              <SkeletonBlock w="38%" h={12} />
            </Down>
          </Across>
        </SkeletonCard>
      ))}
    </SkeletonPage>
  )
}

export function StudySkeleton() {
  return <FrontOfCard buttons={4} />
}

export function CustomReviewSkeleton() {
  return <FrontOfCard buttons={2} />
}

/**
 * Does not use `SkeletonPage`, so it sets the column and `aria-hidden` itself, and the dock lies
 * inside the hidden part. `buttons` becomes the number of equal grid columns: 4 gives `repeat(4,
 * 1fr)`.
 */
function FrontOfCard({ buttons }: { buttons: number }) {
  return (
    <div className="sk-study column" aria-hidden="true">
      <StudyHeadSkeleton />
      <Down gap={10} className="sk-study-prompt">
        <SkeletonBlock w={148} h={17} />
        <SkeletonBlock w={116} h={13} />
      </Down>
      <SkeletonDock count={buttons} height={47} />
    </div>
  )
}

function StudyHeadSkeleton() {
  return (
    <Down gap={10} className="sk-study-head">
      <SkeletonBlock w={140} h={40} />
      <Across>
        <SkeletonBlock w={24} h={24} r="50%" />
        <SkeletonBlock w={76} h={13} />
      </Across>
      <i className="sk-rule" />
    </Down>
  )
}

/**
 * The group gap of 24 sets the two sample groups apart, while the 10 inside each keeps its lines
 * together.
 */
export function CardifySkeleton() {
  return (
    <>
      <SkeletonPage gap={24}>
        <Down gap={12}>
          <SkeletonBlock w={150} h={38} />
          <SkeletonBlock w={190} h={30} r="var(--radius-full)" />
        </Down>
        {repeat(2, (group) => (
          <Down key={group} gap={10}>
            <Across gap={8}>
              <SkeletonBlock w={36} h={20} r={4} />
              <SkeletonBlock w={64} h={13} />
            </Across>
            <SkeletonBlock w="88%" h={14} />
            <SkeletonBlock w="64%" h={14} />
          </Down>
        ))}
      </SkeletonPage>
      <SkeletonDock count={2} />
    </>
  )
}
