/*
 * Draws the placeholders for the bookstore's catalog, its book lists and the details of a book.
 * They keep no state and borrow class names from the real screens, so that little moves when the
 * content arrives. The blocks have no text, so each outer element is a status with a label for
 * screen readers.
 */
import { Across, Down, repeat, SkeletonBlock } from '../../ui/skeletons/blocks'
import './catalogBooks.css'

/**
 * The covers take their width from the grid and their height from the 3:4 ratio. Eight tiles stand
 * for the seven categories and "全部".
 */
export function BookstoreSkeleton() {
  return (
    <div className="discover-sections" role="status" aria-label="目录加载中">
      <SkeletonBlock w="56%" h={12} />
      <SkeletonBlock w={72} h={18} />
      <div className="catalog-grid">
        {repeat(6, (tile) => (
          <Down key={tile}>
            <SkeletonBlock w="100%" h="auto" r={4} style={{ aspectRatio: '3 / 4' }} />
            <SkeletonBlock w="80%" h={12} />
          </Down>
        ))}
      </div>
      <SkeletonBlock w={72} h={18} />
      <div className="discover-categories" style={{ gap: 8 }}>
        {repeat(8, (tile) => (
          <SkeletonBlock key={tile} w="100%" h={64} r={12} />
        ))}
      </div>
    </div>
  )
}

export function BookRowsSkeleton({
  coverWidth,
  rowHeight,
}: {
  /**
   * The height follows at 3:4, so a cover 48 wide is 64 high. It doesn't flex, or a narrow row
   * would squeeze it.
   */
  coverWidth: number
  rowHeight: number
}) {
  return (
    <div role="status" aria-label="列表加载中">
      {repeat(6, (row) => (
        <Across key={row} style={{ height: rowHeight }}>
          <SkeletonBlock w={coverWidth} h={(coverWidth * 4) / 3} r={4} style={{ flex: 'none' }} />
          <Down>
            <SkeletonBlock w="64%" h={14} />
            <SkeletonBlock w="40%" h={11} />
          </Down>
          <SkeletonBlock w={32} h={18} />
        </Across>
      ))}
    </div>
  )
}

/**
 * The cover has the same 3:4 ratio, with 157.3 rounded to 157.
 */
export function BookScreenSkeleton() {
  return (
    <div className="store-book" role="status" aria-label="详情加载中">
      <Down gap={16} style={{ justifyItems: 'center' }}>
        <SkeletonBlock w={118} h={157} r={4} />
        <SkeletonBlock w="60%" h={22} />
        <SkeletonBlock w="32%" h={13} />
        <SkeletonBlock w={180} h={32} r={16} />
        <SkeletonBlock w="100%" h={132} r={16} />
      </Down>
    </div>
  )
}
