/*
 * Renders a title above a byline, whose reading time `formatReadingDuration` derives from the word
 * count; an empty duration takes its separator dot away with it.
 */
import { formatReadingDuration, type JournalArticle } from './journalArticle'

/** An article's title over its source and reading time. */
export function JournalCaption({ article }: { article: JournalArticle }) {
  const duration = formatReadingDuration(article.wordCount)
  return (
    <span className="journal-caption">
      <b className="journal-two-lines" lang="en">
        {article.title}
      </b>
      <span className="journal-byline">
        <span className="one-line">{article.sourceName}</span>
        {duration && <span>{` · ${duration}`}</span>}
      </span>
    </span>
  )
}
