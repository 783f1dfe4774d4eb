import {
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
  /** Called on scrolling near the end. */
  onLoadMore?: () => void
  hasMore?: boolean
  loadingMore?: boolean
  className?: string
  /** Receives the scrolling element. */
  containerRef?: RefObject<HTMLDivElement | null>
}

/** Rows drawn beyond each edge of what is visible. */
const OVERSCAN = 5
const LOAD_MORE_DISTANCE_PX = 300

/** A long list of equally high rows of which only the visible part is drawn. */
export function VirtualList<Item>({
  items,
  itemHeight,
  keyExtractor,
  render,
  onLoadMore,
  hasMore = false,
  loadingMore = false,
  className,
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

  const first = Math.max(0, Math.floor(offset / itemHeight) - OVERSCAN)
  const end = Math.min(items.length, Math.ceil((offset + height) / itemHeight) + OVERSCAN)

  function onScroll({ currentTarget }: UIEvent<HTMLDivElement>) {
    const { scrollTop, scrollHeight, clientHeight } = currentTarget
    setOffset(scrollTop)
    const left = scrollHeight - scrollTop - clientHeight
    if (hasMore && !loadingMore && left < LOAD_MORE_DISTANCE_PX) onLoadMore?.()
  }

  return (
    <div
      ref={scrollRef}
      className={classNames('virtual-list scroll-view', className)}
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
