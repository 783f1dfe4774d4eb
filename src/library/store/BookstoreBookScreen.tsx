/*
 * Shows the detail page of one catalog book, chosen by the id in the route. The phase that
 * useCatalogBook reports picks the skeleton, an error with a way back, or the description, and the
 * dock at the bottom follows the same phase, with no dock on an error. The description leaves out
 * the parts for which the book has no data.
 */
import { useParams } from 'react-router-dom'
import { openExternalUrl } from '../../platform/externalLinks'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Cover } from '../../ui/Cover'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Icon } from '../../ui/icons/Icon'
import { SkeletonDock } from '../../ui/skeletons/blocks'
import { containsHan } from '../../utils/text/containsHan'
import { DifficultyScale } from '../../vocab/book/DifficultyScale'
import type { CatalogBook } from '../catalog/catalogFiles'
import { BOOK_SOURCE_NAMES, formatWordCountZh } from '../catalog/catalogTerms'
import { DownloadButton } from './DownloadButton'
import { BookScreenSkeleton } from './storeSkeletons'
import { useCatalogBook } from './useCatalogBook'
import './bookstoreBookScreen.css'

export function BookstoreBookScreen() {
  const { id = '' } = useParams()
  // The key mounts a new page for another id, so no state of the previous book is carried over to
  // it.
  return <CatalogBookPage key={id} id={id} />
}

/**
 * The whole ready load is spread into DownloadButton, so the fields of that load are the button's
 * props and the two have to change together.
 */
function CatalogBookPage({ id }: { id: string }) {
  const text = usePageText('bookstoreDetail')
  const load = useCatalogBook(id)
  const { goBack } = useBackTarget()
  return (
    <div className="page">
      <SubPageHeader title="书籍详情" backLabel="返回书城" onBack={goBack} />
      <main className="page-body">
        <div className="page-column">
          {load.phase === 'loading' && <BookScreenSkeleton />}
          {load.phase === 'error' && (
            <StateMessage kind="error" title={text('errorText', '书籍信息加载失败')}>
              <Button small onClick={goBack}>
                返回书城
              </Button>
            </StateMessage>
          )}
          {load.phase === 'ready' && <BookDescription book={load.book} />}
        </div>
      </main>
      {load.phase === 'loading' && <SkeletonDock />}
      {load.phase === 'ready' && (
        <div className="dock">
          <DownloadButton {...load} />
        </div>
      )}
    </div>
  )
}

/**
 * The source is a button if the book has a link and a plain chip if not. A book of 499 words gets
 * an empty length and so no length chip. The blurb is marked as English unless it contains Han
 * characters; then it inherits the language of the page, which matters to screen readers and the
 * choice of font.
 */
function BookDescription({ book }: { book: CatalogBook }) {
  const { title, author, blurb, difficulty, sourceUrl } = book
  // A source without a listed name is shown by its raw value.
  const source = BOOK_SOURCE_NAMES.get(book.source) ?? book.source
  // A shorter piece would read "0 千词".
  const length = book.wordCount >= 500 ? formatWordCountZh(book.wordCount) : ''
  return (
    <article className="store-book">
      <header>
        <Cover title={title} src={book.coverUrl} />
        <h2 className="t-title" lang="en">
          {title}
        </h2>
        <p className="t-sub muted">{author}</p>
        <div className="store-book-chips">
          {source && sourceUrl && (
            <Chip aria-label={`在 ${source} 查看来源`} onClick={() => openExternalUrl(sourceUrl)}>
              {source}
              <Icon name="share" size={16} />
            </Chip>
          )}
          {source && !sourceUrl && <span className="chip">{source}</span>}
          {length && <span className="chip num">{length}</span>}
        </div>
      </header>
      {blurb && (
        <p className="t-body sec" lang={containsHan(blurb) ? undefined : 'en'}>
          {blurb}
        </p>
      )}
      {difficulty && (
        <section>
          <h3 className="group-label">阅读难度</h3>
          <div className="card">
            <DifficultyScale {...difficulty} size="full" />
          </div>
          <p className="group-note">啃度只反映词汇，不含句法与篇幅</p>
        </section>
      )}
    </article>
  )
}
