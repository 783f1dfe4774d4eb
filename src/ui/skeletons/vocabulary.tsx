/*
 * Draws the placeholders of four vocabulary screens: the test's start, the spot check, the change
 * log and the profile. None of them takes props or keeps state, so each renders the same shapes
 * every time. All use SkeletonPage as their frame, and the first two hand it a class of their own
 * for styles that the blocks don't cover.
 */
import { Across, AtEnd, Down, repeat, SkeletonBlock, SkeletonCard, SkeletonPage } from './blocks'

/**
 * The four features align to the top, so that the small square stands beside the first of the two
 * lines and not between them.
 */
export function VocabTestSkeleton() {
  return (
    <SkeletonPage gap={14} className="sk-vocab-test">
      <SkeletonBlock w={40} h={40} r={10} />
      <SkeletonBlock w={156} h={24} />
      <SkeletonBlock w={196} h={13} />
      <Down gap={18} style={{ margin: '16px 0' }}>
        {repeat(4, (feature) => (
          <Across key={feature} style={{ alignItems: 'flex-start' }}>
            <SkeletonBlock w={15} h={15} />
            <Down>
              <SkeletonBlock w={64} h={12} />
              <SkeletonBlock w="82%" h={11} />
            </Down>
          </Across>
        ))}
      </Down>
      <SkeletonBlock w="90%" h={48} r="var(--radius-full)" />
    </SkeletonPage>
  )
}

/**
 * The large block follows the window within limits: at a window height of 600 it is 600 - 220 =
 * 380 pixels high, at 300 the lower limit of 128 holds, and at 900 the upper one of 400. Its width
 * and that of the thin bar shrink with a narrow page instead of overflowing it.
 */
export function SpotCheckSkeleton() {
  return (
    <SkeletonPage gap={14} className="sk-spot-check">
      <Across>
        <SkeletonBlock w={48} h={14} />
        <AtEnd>
          <SkeletonBlock w={104} h={14} />
        </AtEnd>
      </Across>
      <SkeletonBlock w="100%" h={6} r={3} />
      <Down gap={16} className="sk-glow">
        <SkeletonBlock w="min(100%, 300px)" h="clamp(128px, 100vh - 220px, 400px)" r={16} />
        <SkeletonBlock w={116} h={14} />
        <SkeletonBlock w={320} h={4} r={2} style={{ maxWidth: '100%' }} />
      </Down>
      <Across style={{ justifyContent: 'space-between' }}>
        <SkeletonBlock w={84} h={13} />
        <SkeletonBlock w={84} h={13} />
      </Across>
    </SkeletonPage>
  )
}

/**
 * Beside each card of the timeline, flex: none keeps the narrow block at its 40 pixels, which the
 * card would otherwise squeeze. Its top margin of 20 lowers it from the card's upper edge towards
 * the first line of the card.
 */
export function VocabChangeLogSkeleton() {
  return (
    <SkeletonPage>
      <SkeletonCard>
        <Across>
          <SkeletonBlock w={96} h={16} />
          <AtEnd>
            <SkeletonBlock w={24} h={16} />
          </AtEnd>
        </Across>
        <span className="sk-cells">
          {repeat(35, (day) => (
            <SkeletonBlock key={day} w="100%" h={26} />
          ))}
        </span>
      </SkeletonCard>
      <div className="sk-timeline">
        <SkeletonBlock w={168} h={32} r="var(--radius-full)" style={{ margin: '0 auto' }} />
        {repeat(3, (entry) => (
          <Across key={entry} gap={24} style={{ alignItems: 'flex-start' }}>
            <SkeletonBlock w={40} h={14} style={{ flex: 'none', marginTop: 20 }} />
            <SkeletonCard>
              <Across>
                <SkeletonBlock w={104} h={15} />
                <AtEnd>
                  <SkeletonBlock w={44} h={13} r="var(--radius-full)" />
                </AtEnd>
              </Across>
              <SkeletonBlock w="72%" h={12} />
            </SkeletonCard>
          </Across>
        ))}
      </div>
    </SkeletonPage>
  )
}

/**
 * The cards differ too much for a loop, so they are written out. The second holds nothing but a
 * title line.
 */
export function VocabProfileSkeleton() {
  return (
    <SkeletonPage>
      <SkeletonCard>
        <SkeletonBlock w={160} h={52} />
        <SkeletonBlock w={44} h={14} />
        <SkeletonBlock w={260} h={34} />
      </SkeletonCard>
      <SkeletonCard>
        <SkeletonBlock w={96} h={16} />
      </SkeletonCard>
      <SkeletonCard>
        <SkeletonBlock w={66} h={11} />
        <SkeletonBlock w={120} h={12} />
        <SkeletonBlock w="100%" h={160} />
      </SkeletonCard>
      <SkeletonCard>
        <SkeletonBlock w={44} h={11} />
        <SkeletonBlock w="100%" h={160} />
      </SkeletonCard>
    </SkeletonPage>
  )
}
