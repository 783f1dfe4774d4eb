/*
 * Shows the dialog for recommending a book to the shared list or withdrawing it. The fingerprint
 * and the share of English words are worked out from the book's analysis once the frequency table
 * is there, and both decide whether the book can be sent. The session, the shared id and the
 * running attempt choose the button in the footer. Success is reported through `onDone`; failures
 * stay in the dialog as a banner.
 */
import { useMemo, useState } from 'react'
import type { Book, BookAnalysis } from '../../db/database'
import { getSession } from '../../platform/account/session'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import { ServerError } from '../../utils/network/serverRequest'
import { formatCount } from '../../utils/text/formatCount'
import { englishTokenShare } from '../../vocab/bookFingerprint'
import type { CocaFrequencyTable } from '../../vocab/cocaFrequency'
import {
  fingerprintOf,
  PRIVACY_NOTE,
  SHARED_MIN_ENGLISH_SHARE,
  useFrequencyTable,
} from './recommendable'
import { recommendBook, withdrawRecommendation } from './uploadedBooks'
import './recommend.css'

interface RecommendBookDialogProps {
  book: Book
  analysis: BookAnalysis
  /** Present when the book is recommended already; it can then only be withdrawn. */
  sharedId: string | undefined
  onClose: () => void
  /** With what to tell the user. */
  onDone: (message: string) => void
}

export function RecommendBookDialog({
  book,
  analysis,
  sharedId,
  onClose,
  onDone,
}: RecommendBookDialogProps) {
  const { title, author } = book
  const table = useFrequencyTable()
  // Without a table, the fingerprint takes over its empty value: undefined reads as still being
  // made, null as failed. The share counts as 1 until it is known, so no warning flashes up while
  // the table loads; the button stays off anyway, as it also needs a fingerprint.
  const { fingerprint, englishShare = 1 } = useMemo(
    () => ({
      fingerprint: table && tryFingerprint(analysis, table),
      englishShare: table ? englishTokenShare(analysis.lemmaFreq, table) : undefined,
    }),
    [analysis, table],
  )
  const isEnglish = englishShare >= SHARED_MIN_ENGLISH_SHARE
  const [signedIn, setSignedIn] = useState(() => getSession() !== null)
  // Held as one value, so that starting an attempt also clears the error of the last one.
  const [{ busy, error }, setAttempt] = useState<{ busy?: true; error?: string }>({})

  async function send() {
    // Read again on sending, since the session may have ended while the dialog was open. The
    // content then switches to the sign-in text.
    const session = getSession()
    if (!session || !fingerprint) return setSignedIn(session !== null)
    setAttempt({ busy: true })
    try {
      // `||` also passes over empty strings, so the thumbnail is preferred, then the URL, and a
      // book without either is sent with an empty cover.
      const cover = book.coverThumbnail || book.coverUrl || ''
      await recommendBook(session.token, book.id, { title, author, fingerprint, cover })
      // `busy` stays set after success, so the buttons remain disabled until the dialog is gone.
      onDone('已推荐到众荐书目')
    } catch (failure) {
      // The server answers 401 when it no longer accepts the token. That leads to the sign-in
      // button and not to an error, as a retry with the same token would fail again.
      const isSignedOut = failure instanceof ServerError && failure.status === 401
      setSignedIn(!isSignedOut)
      setAttempt(isSignedOut ? {} : { error: describeFailure(failure) })
    }
  }

  function withdraw(id: string) {
    setAttempt({ busy: true })
    // The two-argument `then` keeps an error thrown by `onDone` from being shown as a failed
    // withdrawal.
    withdrawRecommendation(id).then(
      () => onDone('已取消你的推荐'),
      () => setAttempt({ error: '取消失败，请稍后重试' }),
    )
  }

  function signIn() {
    onClose()
    // `from` carries the book's own page, so the account screen knows where the user came from.
    navigateTo(ROUTES.settingsAccount, { state: { from: ROUTES.bookDetail(book.id) } })
  }

  // Being signed out comes first, as neither of the other actions is offered without a session. A
  // book that is recommended already can be withdrawn even if its fingerprint failed or its
  // English share is too low.
  const action = !signedIn ? (
    <Button variant="primary" onClick={signIn}>
      去登录
    </Button>
  ) : sharedId ? (
    <Button variant="danger" disabled={busy} onClick={() => withdraw(sharedId)}>
      {busy ? '取消中…' : '取消推荐'}
    </Button>
  ) : (
    <Button variant="primary" disabled={busy || !fingerprint || !isEnglish} onClick={send}>
      {busy ? '推荐中…' : '确认推荐'}
    </Button>
  )
  const footer = (
    <div className="recommend-buttons">
      <Button disabled={busy} onClick={onClose}>
        取消
      </Button>
      {action}
    </div>
  )

  return (
    <ModalDialog
      open
      title="推荐到众荐书目"
      footer={footer}
      footerSeparator={false}
      onClose={onClose}
    >
      <div className="recommend">
        <p className="t-sub sec">让其他读者知道这本书对你有多难</p>
        {signedIn ? (
          <>
            <dl className="recommend-facts">
              <dt>书名</dt>
              <dd lang="en">{title}</dd>
              <dt>作者</dt>
              <dd>{author || '未知'}</dd>
              <dt>指纹</dt>
              <dd>{describeFingerprint(fingerprint)}</dd>
            </dl>
            {!isEnglish && (
              <Banner tone="warning">
                {`这本书的英文内容占比只有 ${Math.round(englishShare * 100)}%， 众荐书目只收英文原文，所以不能推荐。`}
              </Banner>
            )}
            <p className="t-small muted">{PRIVACY_NOTE}</p>
            {sharedId && <p className="t-small sec">你推荐过这本书，再次推荐不会重复计分。</p>}
            {error && <Banner tone="error">{error}</Banner>}
          </>
        ) : (
          <p className="t-body">
            登录后才能推荐。推荐只上传书名、作者、书籍指纹与这本书的封面，
            不上传书籍内容与你的笔记。
          </p>
        )}
      </div>
    </ModalDialog>
  )
}

/**
 * Runs during rendering, inside `useMemo`, so an error thrown here would take the dialog down.
 * Null marks the failure and stays distinct from undefined.
 */
function tryFingerprint(analysis: BookAnalysis, table: CocaFrequencyTable): string | null {
  try {
    return fingerprintOf(analysis, table)
  } catch (error) {
    console.warn('[sharedBooks] No fingerprint could be made:', error)
    return null
  }
}

function describeFingerprint(fingerprint: string | null | undefined): string {
  // An empty string would fall through to the failure text, like null.
  if (fingerprint) return `已生成（${formatCount(fingerprint.length)} 字符）`
  return fingerprint === undefined ? '正在生成…' : '生成失败'
}

/**
 * Picks the text for the banner. Errors that did not come from the server get the general text,
 * because their messages are not written for the user; the daily limit has its own wording, and
 * otherwise the server's message is shown if there is one.
 */
function describeFailure(failure: unknown): string {
  if (!(failure instanceof ServerError)) return '推荐失败，请稍后重试'
  if (failure.code === 'UPLOAD_LIMIT_REACHED') return '今天推荐的书太多了，明天再来'
  return failure.message || '推荐失败，请稍后重试'
}
