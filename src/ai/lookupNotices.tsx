/*
 * Small pieces that stand where an AI lookup answer would be: a skeleton, a pending line, an error
 * and a sign-in prompt. The sign-in prompt is the error line with its own message and action, so
 * both look alike.
 */
import { getSession } from '../platform/account/session'
import { getCurrentPath, navigateTo } from '../platform/navigation/routeStore'
import { ROUTES } from '../platform/navigation/routes'
import { Button } from '../ui/controls/Button'
import { useDelayedFlag } from '../utils/useDelayedFlag'
import './lookupNotices.css'

interface LookupInlineErrorProps {
  message: string
  /**
   * Has no effect without onAction, as the button is then left out.
   */
  actionLabel?: string
  onAction?: () => void
}

const PENDING_TEXT_DELAY_MS = 250

export function LookupSkeleton() {
  // The widths double as React keys and must therefore stay distinct.
  return (
    <div className="lookup-skeleton" role="status" aria-label="AI 分析中">
      {['34%', '100%', '92%', '64%'].map((width) => (
        <span key={width} className="lookup-shimmer" style={{ width }} />
      ))}
    </div>
  )
}

/** Holds the answer's place; an answer that comes quickly is not announced first. */
export function AiPendingLine() {
  // The paragraph is there from the first render and its text follows after 250 ms, so an answer
  // within 100 ms replaces an empty line.
  const isSlow = useDelayedFlag(true, PENDING_TEXT_DELAY_MS)
  return <p className="lookup-reserved lookup-note">{isSlow && '正在结合上下文分析…'}</p>
}

export function LookupInlineError({
  message,
  actionLabel = '重试',
  onAction,
}: LookupInlineErrorProps) {
  return (
    <p className="lookup-error lookup-note">
      <span role="status">{message}</span>
      {onAction && (
        <Button small onClick={onAction}>
          {actionLabel}
        </Button>
      )}
    </p>
  )
}

/** Stands in place of an answer that the server gives to signed-in users only. */
export function AiSignInNotice() {
  // Passes the current path along as the place the user came from.
  const signIn = () => navigateTo(ROUTES.signIn('login'), { state: { from: getCurrentPath() } })
  // A session that still exists here was not accepted for the answer, so the text speaks of an
  // expired sign-in instead of a missing one.
  const message = getSession() ? '登录已失效，请重新登录' : '该功能需要登录后使用'
  return <LookupInlineError message={message} actionLabel="去登录" onAction={signIn} />
}
