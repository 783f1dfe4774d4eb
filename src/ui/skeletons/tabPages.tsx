/*
 * Draws the placeholders of the home, notebook and bookshelf screens from fixed shapes, without
 * state. Only the home screen varies, by whether there is a deck. The notebook gets its frame from
 * SkeletonPage, while the other two build their own and so set aria-hidden themselves, which keeps
 * the empty shapes from screen readers. The stylesheet is imported for its effect alone.
 */
import {
  Across,
  AtEnd,
  CARD_SURFACE_STYLE,
  Down,
  repeat,
  SkeletonBlock,
  SkeletonCard,
  SkeletonPage,
} from './blocks'
import './tabPages.css'

/**
 * hasDeck switches two things together: the band above the sheet and the small centred bar at the
 * top of the sheet. Without a deck the sheet is all that is drawn, and it begins with the line of
 * seven dots. That group of dots takes width auto, so that its automatic left margin can push it
 * to the right end.
 */
export function HomeSkeleton({ hasDeck }: { hasDeck: boolean }) {
  return (
    <div className="sk-home" aria-hidden="true">
      {hasDeck && (
        <div className="sk-home-band">
          <Across style={{ height: 52 }}>
            <SkeletonBlock w={28} h={36} r={2} />
            <Down gap={6}>
              <SkeletonBlock w="58%" h={15} />
              <SkeletonBlock w="36%" h={11} />
            </Down>
            <SkeletonBlock w={72} h={11} />
          </Across>
        </div>
      )}
      <div className="sk-home-sheet">
        {hasDeck && <SkeletonBlock w={36} h={4} r={2} style={{ margin: '0 auto 12px' }} />}
        <Across style={{ height: 32, marginBottom: 12, padding: '0 4px' }}>
          <SkeletonBlock w={18} h={18} />
          <SkeletonBlock w={104} h={14} />
          <Across gap={5} style={{ width: 'auto', marginLeft: 'auto' }}>
            {repeat(7, (day) => (
              <SkeletonBlock key={day} w={7} h={7} r="50%" />
            ))}
          </Across>
        </Across>
        <SkeletonCard flush>
          {repeat(3, (row) => (
            <Across key={row} style={{ height: 60 }}>
              <SkeletonBlock w={20} h={20} />
              <SkeletonBlock w={60} h={14} />
              <AtEnd>
                <SkeletonBlock w={72} h={16} />
              </AtEnd>
            </Across>
          ))}
        </SkeletonCard>
      </div>
    </div>
  )
}

export function NotebookSkeleton() {
  return (
    <SkeletonPage gap={12}>
      {repeat(6, (card) => (
        <SkeletonCard key={card} gap={10}>
          <Across>
            <SkeletonBlock w={96} h={17} />
            <AtEnd>
              <SkeletonBlock w={44} h={14} />
            </AtEnd>
          </Across>
          <SkeletonBlock w="92%" h={13} />
          <SkeletonBlock w="70%" h={13} />
        </SkeletonCard>
      ))}
    </SkeletonPage>
  )
}

/**
 * The covers pass "auto" as their height, so their proportions have to come from the sk-cover
 * class. The width of the first one is read from the CSS variable --last-cover, which must be
 * defined where this is shown.
 */
export function BookshelfSkeleton() {
  return (
    <div className="page-body above-tabs sk-page" aria-hidden="true">
      <div className="column-wide sk-shelf">
        <div className="sk-last" style={CARD_SURFACE_STYLE}>
          <SkeletonBlock w="var(--last-cover)" h="auto" r={4} className="sk-cover" />
          <Down gap={8} style={{ alignContent: 'start', paddingTop: 6 }}>
            <SkeletonBlock w="62%" h={14} />
            <SkeletonBlock w="38%" h={11} />
            <SkeletonBlock w="100%" h={3} r={2} style={{ marginTop: 24 }} />
          </Down>
        </div>
        <div className="sk-covers">
          {repeat(3, (book) => (
            <span key={book}>
              <SkeletonBlock w="100%" h="auto" r={4} className="sk-cover" />
            </span>
          ))}
        </div>
      </div>
    </div>
  )
}
