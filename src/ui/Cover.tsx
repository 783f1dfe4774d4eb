import { type CSSProperties, useState } from 'react'
import { classNames } from '../utils/classNames'
import { deckCoverHue } from '../utils/coverHue'
import { Icon } from './icons/Icon'

interface CoverProps {
  title: string
  /** Without a picture, or when it fails to load, the cover is tinted by its title. */
  src?: string
  /** Too small for words: the tinted cover shows only the book symbol. */
  small?: boolean
  /** Empty where the title stands beside the cover or labels its button. */
  alt?: string
  loading?: 'lazy' | 'eager'
  /** Gives the width; the height follows at 3:4. */
  className?: string
}

/** A book's cover. */
export function Cover({ title, src, small, alt = '', loading, className }: CoverProps) {
  const [brokenSrc, setBrokenSrc] = useState<string>()
  if (src && src !== brokenSrc) {
    return (
      <span className={classNames('cover', className)}>
        <img
          src={src}
          alt={alt}
          loading={loading}
          decoding="async"
          draggable={false}
          onError={() => setBrokenSrc(src)}
        />
      </span>
    )
  }
  return (
    <span
      className={classNames('cover book-cover-tint', className)}
      style={
        {
          '--book-cover-h': deckCoverHue(title),
          '--longest-word': longestWordOf(title),
        } as CSSProperties
      }
      aria-hidden={!alt}
    >
      <Icon name="book" size={small ? 16 : undefined} />
      {!small && <b lang="en">{title}</b>}
    </span>
  )
}

/** A longer word is broken: in one line its letters would be too small to read. */
const MAX_LETTERS_IN_LINE = 20

/** How many letters must fit into one line of a drawn cover; Chinese may break anywhere. */
export function longestWordOf(title: string): number {
  const words = title.match(/[\p{Script=Latin}’']+/gu) ?? []
  const lengths = words.map(({ length }) => length)
  return Math.max(1, ...lengths.filter((length) => length <= MAX_LETTERS_IN_LINE))
}
