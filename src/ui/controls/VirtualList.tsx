import {
  type CSSProperties,
  type Key,
  type ReactNode,
  type RefObject,
  type UIEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { classNames } from '../../utils/classNames'
import { watchSize } from '../watchSize'
import './virtualList.css'

interface VirtualListProps<Item> {
  items: readonly Item[]
  /** Every row's height in pixels. */
  itemHeight: number
  keyExtractor: (item: Item) => Key
  render: (item: Item, index: number) => ReactNode
  /** Rows drawn beyond each edge of what is visible. */
  overscan?: number
  /** More rows are asked for when the end is nearer than this, in pixels, and only on scrolling. */
  loadMoreThreshold?: number
  onLoadMore?: () => void
  hasMore?: boolean
  loadingMore?: boolean
  className?: string
  style?: CSSProperties
  /** Receives the scrolling element. */
  containerRef?: RefObject<HTMLDivElement | null>
}

/** A long list of equally high rows of which only the visible part is drawn. */
export function VirtualList<Item>({
  items,
  itemHeight,
  keyExtractor,
  render,
  overscan = 5,
  loadMoreThreshold = 300,
  onLoadMore,
  hasMore = false,
  loadingMore = false,
  className,
  style,
  containerRef,
}: VirtualListProps<Item>) {
  const ownRef = useRef<HTMLDivElement>(null)
  const scrollRef = containerRef ?? ownRef
  const [offset, setOffset] = useState(0)
  const [height, setHeight] = useState(0)

  useLayoutEffect(() => {
    const element = scrollRef.current
    if (!element) return
    return watchSize(() => setHeight(element.clientHeight), element)
  }, [scrollRef])

  const first = Math.max(0, Math.floor(offset / itemHeight) - overscan)
  const end = Math.min(items.length, Math.ceil((offset + height) / itemHeight) + overscan)

  function onScroll({ currentTarget }: UIEvent<HTMLDivElement>) {
    const { scrollTop, scrollHeight, clientHeight } = currentTarget
    setOffset(scrollTop)
    const left = scrollHeight - scrollTop - clientHeight
    if (hasMore && !loadingMore && left < loadMoreThreshold) onLoadMore?.()
  }

  return (
    <div
      ref={scrollRef}
      className={classNames('virtual-list scroll-view', className)}
      style={style}
      onScroll={onScroll}
    >
      <div style={{ height: items.length * itemHeight }}>
        <div style={{ transform: `translateY(${first * itemHeight}px)` }}>
          {items.slice(first, end).map((item, at) => (
            <div key={keyExtractor(item)} style={{ height: itemHeight }}>
              {render(item, first + at)}
            </div>
          ))}
        </div>
      </div>
      {loadingMore && <div className="virtual-list-more">加载中…</div>}
    </div>
  )
}
