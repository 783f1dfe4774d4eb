import { Button } from '../../ui/controls/Button'
import { JournalCaption } from './JournalCaption'
import { JournalCover } from './JournalCover'
import { formatReadingDuration, type JournalArticle, journalSectionLabel } from './journalArticle'

interface JournalSectionProps {
  articles: JournalArticle[]
  onOpen: (article: JournalArticle) => void
  onOpenAll: () => void
}

const RAIL_LENGTH = 6

/** The newest articles in a rail, for the bookstore. */
export function JournalSection({ articles, onOpen, onOpenAll }: JournalSectionProps) {
  if (articles.length === 0) return null
  return (
    <section className="journal-section" aria-label="外刊">
      <header>
        <h2 className="t-lead">外刊</h2>
        <Button variant="plain" small onClick={onOpenAll}>
          全部
        </Button>
      </header>
      <div className="journal-rail">
        {articles.slice(0, RAIL_LENGTH).map((article) => (
          <JournalCard key={article.id} article={article} onClick={() => onOpen(article)} />
        ))}
      </div>
    </section>
  )
}

function JournalCard({ article, onClick }: { article: JournalArticle; onClick: () => void }) {
  return (
    <button type="button" className="journal-card" onClick={onClick}>
      <JournalCover article={article} className="journal-card-cover">
        <span className="journal-card-face">
          <span className="journal-chip">{journalSectionLabel(article.section)}</span>
          <b className="journal-two-lines">{article.sourceName}</b>
          {formatReadingDuration(article.wordCount)}
        </span>
      </JournalCover>
      <JournalCaption article={article} />
    </button>
  )
}
