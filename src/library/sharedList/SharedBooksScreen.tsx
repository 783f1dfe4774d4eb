/*
 * Puts the page of the shared list together from the server's list, the coverage of each book and
 * the user's shelf. These are merged into groups by band, which the list body shows, while this
 * component holds the search text, the opened book and the toast message. Withdrawing and
 * reporting start in the book's sheet, run through the list hook and end in a toast. A short list
 * is filled up with books of the bookstore.
 */
import { useMemo, useState } from 'react'
import { getAllShelfEntries } from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { ScrollView } from '../../ui/controls/ScrollView'
import { Toast } from '../../ui/overlays/Toast'
import { SharedBookSheet } from './SharedBookSheet'
import { SharedListBody } from './SharedListBody'
import { SharedOfficialFallback } from './SharedOfficialFallback'
import { groupSharedBooksByBand, type SharedBookEntry } from './sharedGroups'
import { useSharedBooks } from './useSharedBooks'
import { useSharedCoverage } from './useSharedCoverage'
import './sharedBooksScreen.css'

/** From this length on the list needs no books of the bookstore beside it. */
const FULL_LIST_LENGTH = 20

export function SharedBooksScreen() {
  const list = useSharedBooks()
  const { coverageById, hasBaseline } = useSharedCoverage(list.items, list.status === 'ready')
  const shelf = useLiveStoreQuery(getAllShelfEntries, [], undefined)
  const { goBack } = useBackTarget()
  const [query, setQuery] = useState('')
  // The entry stays when the sheet closes and only the flag changes, so the sheet still has a book
  // to show with open set to false.
  const [sheet, setSheet] = useState<{ entry: SharedBookEntry; open: boolean }>()
  const [message, setMessage] = useState<string | null>(null)

  // False means that the user has no vocabulary baseline, and the groups stay empty for the test
  // prompt; null is not known yet and still groups the books. Until the shelf query answers, no
  // book counts as being on the shelf.
  const groups = useMemo(
    () =>
      hasBaseline === false
        ? []
        : groupSharedBooksByBand(list.items, coverageById, shelf ?? [], query),
    [list.items, coverageById, hasBaseline, shelf, query],
  )
  // A total of 19 still gets the bookstore's books, 20 doesn't. Below, they go above the body when
  // there are no groups and under the list otherwise. They are left out beside the vocabulary-test
  // prompt.
  const fallback = hasBaseline !== false && list.total < FULL_LIST_LENGTH && (
    <SharedOfficialFallback />
  )

  // Its coverage may be worked out while the sheet is open.
  const shownEntry =
    sheet &&
    (groups.flatMap(({ books }) => books).find(({ book }) => book.id === sheet.entry.book.id) ??
      sheet.entry)

  // Stays undefined if no book was ever opened.
  const closeSheet = () => setSheet((shown) => shown && { ...shown, open: false })
  // Success closes the sheet and then reports; failure leaves it open, so the user can try again
  // from the same place. As the second argument of then, the failure handler covers the action
  // alone and not an error thrown in the success handler.
  const announce = (action: Promise<void>, done: string, failed: string) =>
    action.then(
      () => {
        closeSheet()
        setMessage(done)
      },
      () => setMessage(failed),
    )

  return (
    <div className="page">
      <SubPageHeader title="众荐书目" onBack={goBack} />
      <ScrollView
        wrapperTag="main"
        className="page-body"
        contentClassName="page-column shared-list"
      >
        {groups.length === 0 && fallback}
        <SharedListBody
          list={list}
          groups={groups}
          hasBaseline={hasBaseline}
          query={query}
          onQuery={setQuery}
          onOpen={(entry) => setSheet({ entry, open: true })}
        />
        {groups.length > 0 && fallback}
      </ScrollView>
      {sheet && shownEntry && (
        <SharedBookSheet
          open={sheet.open}
          entry={shownEntry}
          onClose={closeSheet}
          onRead={(bookId) => {
            closeSheet()
            // The route in the state tells the reader page where the user came from.
            navigateTo(ROUTES.epubReader(bookId), { state: { from: ROUTES.bookstoreShared } })
          }}
          onWithdraw={() =>
            announce(list.withdraw(sheet.entry.book.id), '已取消你的推荐', '取消失败，请稍后重试')
          }
          onReport={() =>
            announce(
              list.report(sheet.entry.book.id),
              '已收到，我们会尽快核对',
              '提交失败，请稍后重试',
            )
          }
        />
      )}
      <Toast
        message={message}
        anchor="bottom"
        durationMs={null}
        onDismiss={() => setMessage(null)}
      />
    </div>
  )
}
