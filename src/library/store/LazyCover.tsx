import { useEffect, useRef, useState } from 'react'
import { Cover } from '../../ui/Cover'
import { type CatalogBook, smallCoverOf } from '../catalog/catalogFiles'
import './catalogBooks.css'

interface LazyCoverProps {
  book: CatalogBook
  /** Too small for a title when there is no picture. */
  small?: boolean
  /** False while the page is only mounted in the background. */
  enabled?: boolean
}

const NEAR_MARGIN = '200px'

/** A catalog book's cover, which holds its picture only while it is near the visible area. */
export function LazyCover({ book, small, enabled = true }: LazyCoverProps) {
  const slotRef = useRef<HTMLSpanElement>(null)
  const [isNear, setIsNear] = useState(false)
  useEffect(() => {
    const slot = slotRef.current
    if (!enabled || !slot) return
    const observer = new IntersectionObserver(
      (entries) => setIsNear(entries.at(-1)!.isIntersecting),
      // A rail clips its covers sideways, which the root's margin doesn't reach.
      {
        root: slot.closest('.scroll-view'),
        rootMargin: NEAR_MARGIN,
        scrollMargin: `0px ${NEAR_MARGIN}`,
      },
    )
    observer.observe(slot)
    return () => observer.disconnect()
  }, [enabled])

  const src = smallCoverOf(book)
  return (
    <span ref={slotRef} className="catalog-cover">
      {isNear || !src ? (
        <Cover title={book.title} src={src} small={small} loading="lazy" />
      ) : (
        <span className="cover" />
      )}
    </span>
  )
}
