/*
 * Lets the user tick books and sends the chosen ones to the shared list. The form owns the ticks
 * and the error text, and makes sure that a session and a frequency table exist before it hands
 * both to the sheet's send function. The sheet component owns the busy flag and uploads book by
 * book, turning each analysis into a fingerprint on the way. When the loop is through, the caller
 * gets two counts, recommended and failed.
 */
import { useState } from 'react'
import { getSession } from '../../platform/account/session'
import { Cover } from '../../ui/Cover'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { Checkbox } from '../../ui/controls/Checkbox'
import { Sheet } from '../../ui/overlays/Sheet'
import type { CocaFrequencyTable } from '../../vocab/cocaFrequency'
import {
  fingerprintOf,
  PRIVACY_NOTE,
  SHARED_MIN_ENGLISH_SHARE,
  useFrequencyTable,
} from './recommendable'
import { recommendBook } from './uploadedBooks'
import { type RecommendCandidate, useRecommendCandidates } from './useRecommendCandidates'
import './recommend.css'

interface RecommendBooksSheetProps {
  open: boolean
  onClose: () => void
  /** Also called when the sheet was closed while it was sending. */
  onDone: (recommended: number, failed: number) => void
}

/**
 * The caller has to settle the session and the table first: neither may be missing here, so the
 * upload loop doesn't check them again.
 */
type Send = (
  token: string,
  chosen: RecommendCandidate[],
  table: CocaFrequencyTable,
) => Promise<void>

export function RecommendBooksSheet({ open, onClose, onDone }: RecommendBooksSheetProps) {
  // Lives beside the upload loop and not in the form, so it doesn't depend on the form staying
  // mounted while books are being sent.
  const [busy, setBusy] = useState(false)
  const send: Send = async (token, chosen, table) => {
    setBusy(true)
    let failed = 0
    // One book at a time: the next upload starts only after the previous one has been answered and
    // noted on this device.
    for (const { book, analysis } of chosen) {
      try {
        const { title, author, cover } = book
        // Rejects when the upload or the local record of it fails; either one counts the book as
        // failed.
        await recommendBook(token, book.id, {
          title,
          author,
          cover,
          fingerprint: fingerprintOf(analysis, table),
        })
      } catch (error) {
        // Caught inside the loop, so one failure doesn't stop the books after it. With three
        // chosen and the second failing, the third is still sent and the caller hears 2
        // recommended, 1 failed.
        console.warn(`[sharedBooks] Book ${book.id} was not recommended:`, error)
        failed += 1
      }
    }
    setBusy(false)
    onDone(chosen.length - failed, failed)
  }
  return (
    <Sheet open={open} title="推荐到众荐书目" onClose={onClose}>
      <CandidateForm busy={busy} onSend={send} />
    </Sheet>
  )
}

function CandidateForm({ busy, onSend }: { busy: boolean; onSend: Send }) {
  // Undefined while loading and null after a failure; submit turns both away, since no fingerprint
  // can be built without the table.
  const table = useFrequencyTable()
  const candidates = useRecommendCandidates(table)
  const [ticked, setTicked] = useState<number[]>([])
  const [error, setError] = useState<string>()
  // Worked out anew on each render, so a ticked id without a candidate drops out, and the order is
  // that of the candidates: ticks 7, 3 over candidates 3, 5, 7 send 3 and then 7. Empty until the
  // candidates are there.
  const chosen = candidates?.filter(({ book }) => ticked.includes(book.id)) ?? []
  // False while the candidates are still undefined, so the text for an empty shelf doesn't show
  // during loading.
  const isEmpty = candidates?.length === 0

  const toggle = (id: number) =>
    setTicked(ticked.includes(id) ? ticked.filter((other) => other !== id) : [...ticked, id])
  const submit = () => {
    // Read at the moment of the click, so a session that ended while the sheet was open is noticed
    // here.
    const session = getSession()
    if (!session) return setError('登录后才能推荐')
    if (!table) return setError('词表还在加载，稍后再试')
    setError(undefined)
    // Not awaited: progress comes back through the busy prop, and the upload loop catches the
    // failures of single books itself.
    onSend(session.token, chosen, table)
  }

  return (
    <div className="recommend">
      <p className="t-sub muted">
        {isEmpty ? '还没有已分析完的书，先读一本再来推荐' : '勾选你愿意推荐的书 · 每天最多 20 本'}
      </p>
      <div className="recommend-candidates">
        {isEmpty && <p className="t-sub muted">书架里还没有分析完的书</p>}
        {candidates?.map((candidate) => (
          <CandidateRow
            key={candidate.book.id}
            {...candidate}
            checked={ticked.includes(candidate.book.id)}
            onToggle={() => toggle(candidate.book.id)}
          />
        ))}
      </div>
      <p className="t-small muted">{PRIVACY_NOTE}</p>
      {error && <Banner tone="error">{error}</Banner>}
      <Button block variant="primary" disabled={busy || chosen.length === 0} onClick={submit}>
        {busy ? '推荐中…' : `推荐 ${chosen.length} 本`}
      </Button>
    </div>
  )
}

interface CandidateRowProps extends RecommendCandidate {
  checked: boolean
  onToggle: () => void
}

function CandidateRow({ book, ratio, alreadyShared, checked, onToggle }: CandidateRowProps) {
  // A ratio of null is not judged yet and disables the checkbox just as a low share does; only the
  // badge tells them apart. The limit itself passes: 0.9 can be ticked, 0.89 gets the badge. A
  // book already shared stays tickable and only gets a note.
  const isEnglish = ratio !== null && ratio >= SHARED_MIN_ENGLISH_SHARE
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is its control
    <label className="recommend-candidate">
      <Checkbox checked={checked} disabled={!isEnglish} onChange={onToggle} />
      <Cover title={book.title} src={book.cover} small loading="lazy" />
      <span className="row-main">
        <b className="one-line" lang="en">
          {book.title}
        </b>
        <span className="row-sub">
          {book.author || '未知作者'}
          {alreadyShared && ' · 已推荐'}
        </span>
      </span>
      {!isEnglish && <span className="badge">{ratio === null ? '判定中' : '非英文'}</span>}
    </label>
  )
}
