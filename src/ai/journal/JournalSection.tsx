/*
 * Renders a short horizontal selection of articles with a button that leads to all of them. It
 * holds no state: the parent supplies the articles and the loading flag, and gets the tapped
 * article back through its callbacks. Skeleton cards reuse the classes of the real cards, so both
 * take their layout from the same styles.
 */
import { Button } from '../../ui/controls/Button'
import { repeat, SkeletonBlock } from '../../ui/skeletons/blocks'
import { JournalCaption } from './JournalCaption'
import { JournalCover } from './JournalCover'
import { formatReadingDuration, type JournalArticle, journalSectionLabel } from './journalArticle'

interface JournalSectionProps {
  articles: JournalArticle[]
  /** Keeps the place of articles that may still come. */
  loading: boolean
  onOpen: (article: JournalArticle) => void
  onOpenAll: () => void
}

/**
 * Both the number of skeletons and the most cards shown; further articles in the prop are dropped.
 */
const RAIL_LENGTH = 6

/** The newest articles in a rail, for the bookstore. */
export function JournalSection({ articles, loading, onOpen, onOpenAll }: JournalSectionProps) {
  // Without articles and with none on the way, the heading goes too, rather than standing over an
  // empty rail.
  if (articles.length === 0 && !loading) return null
  return (
    <section className="journal-section" aria-label="外刊">
      <header>
        <h2 className="t-lead">外刊</h2>
        <Button variant="plain" small onClick={onOpenAll}>
          全部
        </Button>
      </header>
      <div className="journal-rail">
        {loading && repeat(RAIL_LENGTH, (card) => <JournalCardSkeleton key={card} />)}
        {articles.slice(0, RAIL_LENGTH).map((article) => (
          <JournalCard key={article.id} article={article} onClick={() => onOpen(article)} />
        ))}
      </div>
    </section>
  )
}

/**
 * The whole card is one button. JournalCover is aria-hidden, so the chip, source and duration
 * inside it are not announced, and the button takes its name from JournalCaption. For 900 words
 * the duration reads 5 分钟; without a word count it is empty.
 */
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

/**
 * The non-breaking space gives the byline a line of text, as an empty span would collapse.
 */
function JournalCardSkeleton() {
  return (
    <span className="journal-card" aria-hidden="true">
      <SkeletonBlock className="journal-card-cover" w="100%" h="auto" r={4} />
      <span className="journal-caption">
        <b className="journal-two-lines">
          <SkeletonBlock w="80%" h={14} />
        </b>
        <span className="journal-byline">&nbsp;</span>
      </span>
    </span>
  )
}
