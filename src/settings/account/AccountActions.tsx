/*
 * Offers sign-out and account deletion, the latter behind a dialog that asks for proof and a tick.
 * The work itself is done by the callbacks passed in; here lie the guards against repeated taps
 * and the form. The dialog asks for a password or an SMS code depending on hasPassword, so the
 * identities must be known before it opens. Button, form and submission all share canDelete and
 * deleteAccount.
 */
import { useRef, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import type { DeletionProof } from '../../platform/account/accountApi'
import { getSession } from '../../platform/account/session'
import { SettingsGroup, SettingsRow } from '../../ui/controls/SettingsRow'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { DialogForm } from './DialogForm'
import { CodeField, ErrorLine, Field, TickLine } from './fields'
import { showAccountToast, useAccountForm, useCodeSender } from './useAccountForm'

interface AccountActionsProps {
  onSignOut: () => Promise<void>
  onDeleteAccount: (proof: DeletionProof) => Promise<void>
  /** Without a password, a code sent to the phone proves who is deleting. */
  hasPassword?: boolean
}

/** Signing out, and deleting the account. */
export function AccountActions({
  onSignOut,
  onDeleteAccount,
  hasPassword = true,
}: AccountActionsProps) {
  const { identities, requestSmsCode, refresh } = useAuth()
  const form = useAccountForm({ password: '', code: '' })
  const sender = useCodeSender(form, { obeyRetryAfter: false })
  const [dialogOpen, setDialogOpen] = useState(false)
  const [acknowledged, setAcknowledged] = useState(false)
  // A ref and not state, because a second tap can come before the next render and would still see
  // the old state value.
  const signingOut = useRef(false)
  const { password, code } = form.values
  // Just the proof being asked for counts: without a password, text in the password field would
  // not enable the button. The check is for presence alone, not for the form of the code.
  const canDelete = !form.busy && acknowledged && (hasPassword ? password : code) !== ''

  const signOut = async () => {
    if (signingOut.current) return
    signingOut.current = true
    try {
      await onSignOut()
      showAccountToast('已退出登录')
    } finally {
      // Released on failure too, so that signing out can be tried again.
      signingOut.current = false
    }
  }
  /** Which proof the dialog asks for depends on the ways to sign in. */
  const openDeletion = async () => {
    // hasPassword defaults to true, so opening with unread identities could ask a phone-only user
    // for a password. They are therefore fetched first if missing. If that fails, the message
    // appears just while a session still exists; without one there is no account left to ask
    // about.
    if (identities || (await refresh())) setDialogOpen(true)
    else if (getSession()) showAccountToast('账号信息没有读到，请检查网络后重试')
  }
  const sendCode = () => {
    const phone = identities?.find(({ provider }) => provider === 'phone')?.identifier ?? ''
    // Without a phone identity the number is an empty string, and a message is handed over in
    // place of null.
    sender.send(phone ? null : '当前账号未绑定手机号', () => requestSmsCode(phone, 'delete'))
  }
  const deleteAccount = () =>
    form.submit(null, async () => {
      await onDeleteAccount(
        hasPassword ? { method: 'password', password } : { method: 'sms', code },
      )
      // Reached once the deletion has resolved; a rejected one skips the toast.
      showAccountToast('账号已注销')
    })

  // Cancelling is refused while the form is busy, so the dialog cannot be dismissed with a
  // deletion under way and its outcome unseen.
  return (
    <>
      <SettingsGroup>
        <SettingsRow title="退出登录" chevron onClick={signOut} />
        <SettingsRow
          title={<span className="settings-danger">注销账号</span>}
          chevron
          onClick={openDeletion}
        />
      </SettingsGroup>
      <ConfirmDialog
        open={dialogOpen}
        title="注销账号"
        message={`注销后账号数据不可恢复，所有设备将退出登录，${hasPassword ? '邮箱' : '该手机号'}可重新注册。`}
        confirmLabel={form.busy ? '注销中…' : '确认注销'}
        confirmDisabled={!canDelete}
        onConfirm={deleteAccount}
        onCancel={() => !form.busy && setDialogOpen(false)}
      >
        <DialogForm disabled={!canDelete} onSubmit={deleteAccount}>
          {hasPassword ? (
            <Field
              {...form.bind('password')}
              label="当前密码"
              hideLabel
              type="password"
              autoComplete="current-password"
              placeholder="输入当前密码确认"
            />
          ) : (
            <CodeField
              {...form.bind('code')}
              hideLabel
              placeholder="输入 6 位验证码"
              sender={sender}
              onSend={sendCode}
            />
          )}
          <TickLine
            label="我已了解注销后数据不可恢复"
            ticked={acknowledged}
            onChange={setAcknowledged}
          />
          <ErrorLine error={form.error} />
        </DialogForm>
      </ConfirmDialog>
    </>
  )
}
