/*
 * Resets a forgotten password in one form: the user types an address, asks for a code, and submits
 * that code with a new password given twice. The code request and the submit share one error line
 * through the form object, while the sender keeps its own countdown. After a successful reset a
 * toast appears and the page goes back to the account settings after a short delay.
 */
import { useEffect, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import { requestEmailCode } from '../../platform/account/accountApi'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Button, IconButton } from '../../ui/controls/Button'
import { AuthScreen } from './AuthScreen'
import { checkCode, checkEmail, checkNewPassword, prepareEmail } from './accountInput'
import { CodeField, EmailField, ErrorLine, PasswordField } from './fields'
import { showAccountToast, useAccountForm, useCodeSender } from './useAccountForm'

const LEAVE_AFTER_MS = 900

/** Sets a new password with a code sent by mail; that ends every sign-in of the account. */
export function ResetPasswordPage() {
  useHardwareBack(ROUTES.settingsAccount)
  const text = usePageText('resetPassword')
  const { resetPassword } = useAuth()
  const form = useAccountForm({ email: '', code: '', password: '', confirmation: '' })
  const sender = useCodeSender(form)
  const [passwordShown, setPasswordShown] = useState(false)
  const [confirmationShown, setConfirmationShown] = useState(false)
  const [done, setDone] = useState(false)
  const { password, confirmation } = form.values
  // The code request and the reset both use this trimmed, lower-case form, so they name the same
  // address.
  const email = prepareEmail(form.values.email)
  const code = form.values.code.trim()

  // Leaving hangs on state and not on the submit handler, so that unmounting clears the timer: a
  // user who goes back within the 900 ms is not moved a second time.
  useEffect(() => {
    if (!done) return
    const leave = () => goBackTo(ROUTES.settingsAccount)
    const timer = setTimeout(leave, LEAVE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [done])

  // The checks follow the order of the fields and `??` stops at the first fault: a good address
  // with the code 12345 gives the six-digit message, and the passwords are not compared yet.
  const reset = () =>
    form.submit(
      checkEmail(email) ?? checkCode(code) ?? checkNewPassword(password, confirmation),
      async () => {
        // A rejection here skips the toast and the leaving, and its message lands in the error
        // line.
        await resetPassword(email, code, password)
        showAccountToast(text('successText', '密码已重置，请用新密码登录'))
        setDone(true)
      },
    )

  return (
    <AuthScreen
      corner={
        <IconButton icon="back" label="返回" onClick={() => goBackTo(ROUTES.settingsAccount)} />
      }
      title={text('pageTitle', '找回密码')}
      intro={text('intro', '通过邮箱验证码重置密码')}
      onSubmit={reset}
    >
      <EmailField {...form.bind('email')} />
      <CodeField
        {...form.bind('code')}
        sender={sender}
        onSend={() => sender.send(checkEmail(email), () => requestEmailCode(email, 'reset'))}
      />
      <PasswordField
        {...form.bind('password')}
        label="新密码"
        placeholder="8–16 位"
        shown={passwordShown}
        onShownChange={setPasswordShown}
      />
      <PasswordField
        {...form.bind('confirmation')}
        label="确认新密码"
        secretName="确认密码"
        placeholder="再次输入密码"
        shown={confirmationShown}
        onShownChange={setConfirmationShown}
      />
      <ErrorLine error={form.error} />
      <Button type="submit" variant="primary" block disabled={form.busy}>
        {form.busy ? '重置中…' : text('submitLabel', '重置密码')}
      </Button>
      <p className="account-note t-small muted">重置后，所有设备上的登录状态都会失效。</p>
    </AuthScreen>
  )
}
