import { useEffect, useState } from 'react'
import type { SentCode } from '../../platform/account/accountApi'
import { authErrorMessage } from '../../platform/account/authError'
import { showToast, useToast } from '../../ui/overlays/useToast'
import { ServerError } from '../../utils/network/serverRequest'

export type AccountForm<Field extends string> = ReturnType<typeof useAccountForm<Field>>
export type CodeSender = ReturnType<typeof useCodeSender>

const CODE_RESEND_MIN_SECONDS = 60
const TOAST_LOOK = { anchor: 'overlay', tone: 'primary' } as const

/** The typed texts, the error line and the one running submit of an account form. */
export function useAccountForm<Field extends string>(
  initial: Record<Field, string>,
  errorContext?: 'email',
) {
  const [values, setValues] = useState(initial)
  const [error, setError] = useState<string | null>(null)
  const [busy, setBusy] = useState(false)
  const change = (changed: Partial<Record<Field, string>>) =>
    setValues((current) => ({ ...current, ...changed }))

  /** Shows `inputFault` instead of making the request; `mark` is true while the request runs. */
  const attempt = async (
    inputFault: string | null,
    request: () => Promise<unknown>,
    mark: (running: boolean) => void,
  ) => {
    setError(inputFault)
    if (inputFault) return
    mark(true)
    try {
      await request()
    } catch (failure) {
      setError(authErrorMessage(failure, errorContext))
    } finally {
      mark(false)
    }
  }

  return {
    values,
    error,
    busy,
    change,
    attempt,
    clearError: () => setError(null),
    /** The props that tie an input to a field. */
    bind: (field: Field) => ({
      value: values[field],
      onChange: ({ target }: React.ChangeEvent<HTMLInputElement>) =>
        change({ [field]: target.value } as Partial<Record<Field, string>>),
    }),
    reset() {
      setValues(initial)
      setError(null)
    },
    async submit(inputFault: string | null, request: () => Promise<unknown>) {
      if (!busy) await attempt(inputFault, request, setBusy)
    },
  }
}

/** Requests verification codes for a form and counts down until the next one may be asked for. */
export function useCodeSender(
  { attempt }: Pick<AccountForm<string>, 'attempt'>,
  { obeyRetryAfter = true } = {},
) {
  const [sending, setSending] = useState(false)
  const [secondsLeft, setSecondsLeft] = useState(0)
  const toast = useToast()
  const counting = secondsLeft > 0
  useEffect(() => {
    if (!counting) return
    const timer = setInterval(() => setSecondsLeft((left) => Math.max(0, left - 1)), 1000)
    return () => clearInterval(timer)
  }, [counting])

  const requestCode = async (request: () => Promise<SentCode>) => {
    try {
      const { retry_after_s } = await request()
      setSecondsLeft(Math.max(CODE_RESEND_MIN_SECONDS, retry_after_s || 0))
      toast.show('验证码已发送', TOAST_LOOK)
    } catch (failure) {
      const retryAfter = obeyRetryAfter && failure instanceof ServerError && failure.retryAfter
      if (retryAfter) setSecondsLeft(retryAfter)
      throw failure
    }
  }

  const idleLabel = counting ? `${secondsLeft}s 后重发` : '获取验证码'
  return {
    hideToast: toast.hide,
    disabled: sending || counting,
    label: sending ? '发送中…' : idleLabel,
    send: (inputFault: string | null, request: () => Promise<SentCode>) =>
      attempt(inputFault, () => requestCode(request), setSending),
  }
}

/** Stays for its full time, also when the success that it reports takes its screen away. */
export function showAccountToast(message: string): void {
  showToast(message, TOAST_LOOK)
}
