/*
 * Shows one shared book in a sheet: how much of it the user can read, how many readers recommend
 * it, and the actions that apply to it. It keeps no state; each button only calls back, and the
 * caller decides whether the sheet closes.
 */
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { SharedBandBadge, SharedBookLabel } from './SharedBookViews'
import { SHARED_BAND_HINTS, type SharedBookEntry } from './sharedGroups'

interface SharedBookSheetProps {
  open: boolean
  entry: SharedBookEntry
  onClose: () => void
  /**
   * Takes the numeric id of the book on the shelf, not the string id that the shared list uses.
   */
  onRead: (localBookId: number) => void
  onWithdraw: () => void
  onReport: () => void
}

export function SharedBookSheet({
  open,
  entry: { book, coverage, band, localBookId },
  onClose,
  onRead,
  onWithdraw,
  onReport,
}: SharedBookSheetProps) {
  const header = (
    <div className="shared-sheet-head">
      <SharedBookLabel book={book} />
    </div>
  )
  // Without a coverage the whole difficulty block is left out, so no made-up percentage appears;
  // 93.46 shows as 93.5%. The reading button compares with null because the id is a number, and a
  // plain truth test would also hide it for 0.
  return (
    <Sheet open={open} title={book.title} header={header} onClose={onClose}>
      <div className="shared-sheet">
        {coverage !== null && band && (
          <div>
            <p className="num">
              <b className="t-figure">{coverage.toFixed(1)}</b>%
            </p>
            <p className="t-sub sec">
              你能读懂这本书的 <SharedBandBadge band={band} /> {SHARED_BAND_HINTS[band]}
            </p>
          </div>
        )}
        <p className="t-sub muted">
          {book.recommendCount} 位读者推荐{localBookId !== null && ' · 你书架里有'}
        </p>
        {localBookId !== null && (
          <Button block variant="primary" onClick={() => onRead(localBookId)}>
            去阅读
          </Button>
        )}
        <div className="shared-sheet-links">
          {book.recommendedByMe && (
            <Button small variant="plain" onClick={onWithdraw}>
              取消我的推荐
            </Button>
          )}
          <Button small variant="plain" onClick={onReport}>
            不合适
          </Button>
        </div>
      </div>
    </Sheet>
  )
}
