import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { watchSize } from '../../ui/watchSize'
import './bookGrid.css'

interface BookGridProps {
  count: number
  /** The element that scrolls the grid. */
  scrollRef: RefObject<HTMLElement | null>
  /** Returns a keyed element. */
  renderCell: (index: number) => ReactNode
}

const BOOKSHELF_WINDOWING_THRESHOLD = 24
const COLUMNS = 3
const GAP = 12
/** The buttons under a cover, with their margin. */
const ACTION_STRIP = 34
const OVERSCAN = 400
const BOTTOM_PADDING = 16

/** Covers in three columns; of a large shelf only those near the viewport are rendered. */
export function BookGrid(props: BookGridProps) {
  if (props.count > BOOKSHELF_WINDOWING_THRESHOLD) return <WindowedBookGrid {...props} />
  return <div className="book-grid">{range(0, props.count).map(props.renderCell)}</div>
}

function WindowedBookGrid({ count, scrollRef, renderCell }: BookGridProps) {
  const gridRef = useRef<HTMLDivElement>(null)
  const { pitch, first, end } = useVisibleRows(gridRef, scrollRef)
  const rowCount = Math.ceil(count / COLUMNS)
  const firstRow = Math.min(first, rowCount - 1)
  return (
    <div
      ref={gridRef}
      className="book-grid"
      style={{
        height: rowCount * pitch - GAP + BOTTOM_PADDING,
        paddingTop: firstRow * pitch,
        gridAutoRows: pitch - GAP,
      }}
    >
      {range(firstRow * COLUMNS, Math.min(count, end * COLUMNS)).map(renderCell)}
    </div>
  )
}

/** `pitch` is the distance from one row to the next; no row is visible until it is known. */
function useVisibleRows(
  gridRef: RefObject<HTMLElement | null>,
  scrollRef: RefObject<HTMLElement | null>,
) {
  const [rows, setRows] = useState({ pitch: 0, first: 0, end: 0 })
  useLayoutEffect(() => {
    const grid = gridRef.current
    const scroller = scrollRef.current
    if (!grid || !scroller) return
    const measure = () => {
      // A hidden tab page has no width, and has to keep its height to keep its scroll position.
      if (grid.clientWidth === 0) return
      const cellWidth = (grid.clientWidth - (COLUMNS - 1) * GAP) / COLUMNS
      const pitch = (cellWidth * 4) / 3 + ACTION_STRIP + GAP
      const passed = scroller.getBoundingClientRect().top - grid.getBoundingClientRect().top
      const first = Math.max(0, Math.floor((passed - OVERSCAN) / pitch))
      const end = Math.ceil((passed + scroller.clientHeight + OVERSCAN) / pitch)
      setRows((old) =>
        old.pitch === pitch && old.first === first && old.end === end ? old : { pitch, first, end },
      )
    }
    const stopWatching = watchSize(measure, grid, scroller)
    // Browsers send at most one scroll event a frame.
    scroller.addEventListener('scroll', measure, { passive: true })
    return () => {
      stopWatching()
      scroller.removeEventListener('scroll', measure)
    }
  }, [gridRef, scrollRef])
  return rows
}

function range(from: number, to: number): number[] {
  return Array.from({ length: Math.max(0, to - from) }, (_, offset) => from + offset)
}
