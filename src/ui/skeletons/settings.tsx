/*
 * Draws the placeholders of the settings hub, a settings page and the changelog, without state of
 * its own: the output depends on the constants here and a few props. The hub is laid out from
 * HUB_CARDS, the settings page repeats one row as often as it is told, and the changelog nests
 * entries that nest bullets. The sizes are literals, so nothing here follows when a real screen
 * changes its layout.
 */
import { Across, AtEnd, Down, repeat, SkeletonBlock, SkeletonCard, SkeletonPage } from './blocks'

/** Width of the sub-lines of each card; the second card has none. */
const HUB_CARDS = [
  { rows: 1, sub: 164 },
  { rows: 1, sub: 0 },
  { rows: 2, sub: 140 },
  { rows: 3, sub: 140 },
]

/**
 * map counts the cards from 0, so card 3 is the last entry of HUB_CARDS, the one with three rows,
 * and its row 2 ends in a wide pill. The condition goes by position: reordering HUB_CARDS moves or
 * loses the pill. A sub of 0 gives false, which React leaves out; a bare "sub &&" would print the
 * 0.
 */
export function SettingsHubSkeleton() {
  return (
    <SkeletonPage gap={20}>
      {HUB_CARDS.map(({ rows, sub }, card) => (
        <SkeletonCard key={card} flush>
          {repeat(rows, (row) => (
            <Across key={row} style={{ height: 64 }}>
              <SkeletonBlock w={30} h={30} r={8} />
              <Down gap={8}>
                <SkeletonBlock w={72} h={15} />
                {sub > 0 && <SkeletonBlock w={sub} h={12} />}
              </Down>
              {card === 3 && row === 2 ? (
                <SkeletonBlock w={92} h={28} r="var(--radius-full)" />
              ) : (
                <SkeletonBlock w={16} h={24} />
              )}
            </Across>
          ))}
        </SkeletonCard>
      ))}
    </SkeletonPage>
  )
}

export function SettingsPageSkeleton({ rows = 3 }: { rows?: number }) {
  return (
    <SkeletonPage gap={8}>
      <SkeletonBlock w={56} h={13} style={{ marginLeft: 16 }} />
      <SkeletonCard flush>
        {repeat(rows, (row) => (
          <Across key={row} style={{ height: 64 }}>
            <SkeletonBlock w={30} h={30} r={8} />
            <Down gap={8}>
              <SkeletonBlock w={88} h={15} />
              <SkeletonBlock w={148} h={12} />
            </Down>
            <AtEnd>
              <SkeletonBlock w={64} h={28} r="var(--radius-full)" />
            </AtEnd>
          </Across>
        ))}
      </SkeletonCard>
    </SkeletonPage>
  )
}

export function ChangelogSkeleton() {
  return (
    <SkeletonPage>
      <ChangelogEntrySkeleton showLatestBadge />
      <ChangelogEntrySkeleton />
    </SkeletonPage>
  )
}

/**
 * The number of lines serves as the React key of a group, here 3 and 2, so another group with two
 * or three lines would clash. The bullets use their width as key, which must therefore differ
 * within a group.
 */
function ChangelogEntrySkeleton({ showLatestBadge = false }: { showLatestBadge?: boolean }) {
  return (
    <SkeletonCard gap={16}>
      <Across gap={8}>
        <SkeletonBlock w={62} h={17} />
        {showLatestBadge && <SkeletonBlock w={32} h={17} r={4} />}
        <AtEnd>
          <SkeletonBlock w={68} h={11} />
        </AtEnd>
      </Across>
      {[
        ['92%', '78%', '64%'],
        ['86%', '58%'],
      ].map((lines) => (
        <Down key={lines.length} gap={12}>
          <Across gap={8}>
            <SkeletonBlock w={13} h={13} />
            <SkeletonBlock w={62} h={13} />
          </Across>
          {lines.map((width) => (
            <ChangelogBulletSkeleton key={width} width={width} />
          ))}
        </Down>
      ))}
      <SkeletonBlock w="72%" h={11} />
    </SkeletonCard>
  )
}

function ChangelogBulletSkeleton({ width }: { width: string }) {
  return (
    <Across gap={8}>
      <SkeletonBlock w={5} h={5} r="50%" />
      <SkeletonBlock w={width} h={12} />
    </Across>
  )
}
