/*
 * Lays out the cards of a book's page from a report that the parent has already worked out. The
 * report decides which vocabulary cards appear, and the state of the book decides the banners and
 * whether a reading plan is offered. The reading archive is queried here and shown twice, as a
 * card and as a sheet that the card opens.
 */
import { useState } from 'react'
import {
  type Book,
  bookFormatOf,
  type EpubProgress,
  getBookArchive,
  isRetired,
  isTrashed,
} from '../../db/database'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Banner } from '../../ui/controls/Banner'
import { bookMetaLine } from './archive/archiveTexts'
import { MyReadingCard } from './archive/MyReadingCard'
import { ReadingArchiveSheet } from './archive/ReadingArchiveSheet'
import { ReadingPlanSection } from './plan/ReadingPlanSection'
import { BookDetailHeader } from './report/BookDetailHeader'
import { CoverageCard, VocabTestPromptCard } from './report/CoverageCard'
import { FrequencyCompositionCard } from './report/FrequencyCompositionCard'
import type { useBookReport } from './useBookReport'

interface BookDetailBodyProps {
  book: Book
  progress: EpubProgress | undefined
  /**
   * The parent calls the hook and passes its result on, so the page and its body share one report.
   */
  report: ReturnType<typeof useBookReport>
}

/** The cards of the book page. */
export function BookDetailBody({ book, progress, report }: BookDetailBodyProps) {
  const { analysis, difficulty, coverage, frequency } = report
  // Undefined until the query has answered; the sheet isn't mounted before that.
  const archive = useLiveStoreQuery(() => getBookArchive(book.id), [book.id], undefined)
  const [archiveOpen, setArchiveOpen] = useState(false)
  // A reading plan needs an EPUB on the shelf whose file is still there. Otherwise the card gets
  // false as its plan.
  const canSegment = bookFormatOf(book) === 'epub' && !isTrashed(book) && !book.fileDropped
  // Hands the test this book's route, so that it knows the page it was started from.
  const startTest = () => navigateTo(ROUTES.vocabTestBefore(ROUTES.bookDetail(book.id)))

  // Frequency without coverage brings up the prompt to take the vocabulary test in place of the
  // coverage card. With neither, both are left out. For a retired book, a source marks an article,
  // which gets a text without the advice to choose the file again.
  return (
    <div className="column num">
      <BookDetailHeader book={book} progress={progress} difficulty={difficulty} />
      {isTrashed(book) && (
        <Banner tone="warning">这本书在回收站中，恢复到书架后才能继续阅读。</Banner>
      )}
      {isRetired(book) && (
        <Banner tone="warning">
          {book.source
            ? '这篇文章的原文已清理，阅读记录仍保留。'
            : '这本书的源文件已清理，笔记与阅读记录仍保留。恢复到书架需重新选择该文件。'}
        </Banner>
      )}
      {report.isWordless && <p className="state muted">没有英文单词，因此没有词汇分析。</p>}
      {coverage && <CoverageCard report={coverage} />}
      {!coverage && frequency && <VocabTestPromptCard onStart={startTest} />}
      {frequency && <FrequencyCompositionCard report={frequency} />}
      <MyReadingCard
        archive={archive}
        plan={canSegment && <ReadingPlanSection book={book} progress={progress} />}
        onOpenArchive={() => setArchiveOpen(true)}
      />
      {archive && (
        <ReadingArchiveSheet
          open={archiveOpen}
          archive={archive}
          book={book}
          metaLine={bookMetaLine(book, analysis)}
          onClose={() => setArchiveOpen(false)}
        />
      )}
    </div>
  )
}
