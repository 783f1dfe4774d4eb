import { type ReactNode, useState } from 'react'
import { type JournalArticle, journalCoverGradient, journalCoverUrl } from './journalArticle'
import './journal.css'

interface JournalCoverProps {
  article: JournalArticle
  className: string
  /** A picture, when there is one, lies over it unless it is positioned. */
  children: ReactNode
}

/** The article's picture on the colour of its source. */
export function JournalCover({ article, className, children }: JournalCoverProps) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const url = journalCoverUrl(article)
  return (
    <span
      className={`journal-cover ${className}`}
      style={{ background: journalCoverGradient(article.sourceId) }}
      aria-hidden="true"
    >
      {url && url !== brokenUrl && (
        <img
          src={url}
          alt=""
          loading="lazy"
          referrerPolicy="no-referrer"
          onError={() => setBrokenUrl(url)}
        />
      )}
      {children}
    </span>
  )
}
