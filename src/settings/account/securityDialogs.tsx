/*
 * Holds the dialogs that change a nickname and bind or unbind a phone number or an e-mail address.
 * Each one builds its own form state, works out the first input fault and the request, and hands
 * them to RequestDialog. That shared dialog clears the form on opening, runs the request through
 * form.submit, and on success closes and shows the toast. A failure leaves the dialog as it is and
 * puts the message in its error line.
 */
import { type ReactNode, useEffectEvent, useLayoutEffect } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import {
  NICKNAME_MAX_LENGTH,
  NICKNAME_MIN_LENGTH,
  PASSWORD_MAX_LENGTH,
  PASSWORD_MIN_LENGTH,
} from '../../platform/account/accountRules'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { checkCode, checkEmail, checkNewPassword, checkPhone } from './accountInput'
import { DialogForm } from './DialogForm'
import { CodeField, EmailField, ErrorLine, Field, PhoneField } from './fields'
import { type AccountForm, showAccountToast, useAccountForm, useCodeSender } from './useAccountForm'

// The dialogs stay mounted while closed, so that their countdowns and requests run on.

interface SecurityDialogProps {
  /**
   * The form is reset when this turns true, not when it turns false.
   */
  open: boolean
  /**
   * Must bear being called when already closed: if the back button closes the dialog during a
   * request, the request still calls this when it succeeds.
   */
  onClose: () => void
}

const NICKNAME_HINT = `${NICKNAME_MIN_LENGTH}–${NICKNAME_MAX_LENGTH} 个字符`
const UNBIND_TEXTS = {
  phone: { name: '手机号', loss: '解绑后将不能再用该手机号登录。' },
  email: { name: '邮箱', loss: '解绑后将不能再用邮箱 + 密码登录（密码随邮箱身份一并删除）。' },
}

/**
 * The nickname is trimmed before it is measured, compared and sent. Adding only spaces around a
 * name that fits therefore counts as no change, and confirming closes the dialog without a request
 * or a toast. The range is checked first, so a name outside it shows the fault even when it is
 * unchanged.
 */
export function NicknameDialog(dialog: SecurityDialogProps) {
  const { user, updateNickname } = useAuth()
  const current = user?.nickname ?? ''
  // State takes this starting value only at mount; a nickname that changed since then gets in
  // through the reset at the next opening.
  const form = useAccountForm({ nickname: current })
  const nickname = form.values.nickname.trim()
  const fits = nickname.length >= NICKNAME_MIN_LENGTH && nickname.length <= NICKNAME_MAX_LENGTH
  return (
    <RequestDialog
      {...dialog}
      form={form}
      title="修改昵称"
      labels={['保存', '保存中…']}
      inputFault={fits ? null : `昵称需为 ${NICKNAME_HINT}`}
      request={nickname === current ? null : () => updateNickname(nickname)}
      doneMessage="昵称已更新"
    >
      <Field
        {...form.bind('nickname')}
        label="昵称"
        hideLabel
        maxLength={NICKNAME_MAX_LENGTH}
        placeholder={NICKNAME_HINT}
      />
      <div className="account-counter t-small muted">
        <span>{NICKNAME_HINT}</span>
        <span className="num">
          {nickname.length} / {NICKNAME_MAX_LENGTH}
        </span>
      </div>
    </RequestDialog>
  )
}

export function BindPhoneDialog(dialog: SecurityDialogProps) {
  const { requestSmsCode, bindPhone } = useAuth()
  const form = useAccountForm({ phone: '', code: '' })
  // Sending a code and confirming write to the same error line, but sending does not make the form
  // busy.
  const sender = useCodeSender(form)
  const phone = form.values.phone.trim()
  const code = form.values.code.trim()
  return (
    <RequestDialog
      {...dialog}
      form={form}
      title="绑定手机号"
      labels={['确认绑定', '绑定中…']}
      inputFault={checkPhone(phone) ?? checkCode(code)}
      request={() => bindPhone(phone, code)}
      doneMessage="手机号已绑定"
    >
      <PhoneField {...form.bind('phone')} hideLabel />
      <CodeField
        {...form.bind('code')}
        hideLabel
        sender={sender}
        onSend={() => sender.send(checkPhone(phone), () => requestSmsCode(phone, 'bind'))}
      />
    </RequestDialog>
  )
}

export function BindEmailDialog(dialog: SecurityDialogProps) {
  const { requestBindEmailCode, bindEmail } = useAuth()
  // The second argument goes to authErrorMessage with each failure, for the code request as well
  // as for the binding.
  const form = useAccountForm({ email: '', code: '', password: '', confirmation: '' }, 'email')
  const sender = useCodeSender(form)
  const { password, confirmation } = form.values
  const email = form.values.email.trim()
  const code = form.values.code.trim()
  // Shared by both password inputs. They use the plain Field, so they have no eye button, and
  // maxLength stops typing at the upper limit.
  const secret = {
    hideLabel: true,
    type: 'password',
    autoComplete: 'new-password',
    maxLength: PASSWORD_MAX_LENGTH,
  }
  return (
    <RequestDialog
      {...dialog}
      form={form}
      title="绑定邮箱"
      labels={['确认绑定', '绑定中…']}
      inputFault={checkEmail(email) ?? checkCode(code) ?? checkNewPassword(password, confirmation)}
      request={() => bindEmail(email, code, password)}
      doneMessage="邮箱已绑定"
    >
      <EmailField {...form.bind('email')} hideLabel placeholder="邮箱地址" />
      <CodeField
        {...form.bind('code')}
        hideLabel
        sender={sender}
        onSend={() => sender.send(checkEmail(email), () => requestBindEmailCode(email))}
      />
      <Field
        {...form.bind('password')}
        {...secret}
        label="密码"
        placeholder={`设置密码（${PASSWORD_MIN_LENGTH}–${PASSWORD_MAX_LENGTH} 位）`}
      />
      <Field {...form.bind('confirmation')} {...secret} label="确认密码" placeholder="确认密码" />
      <div className="t-small muted">绑定后可用邮箱 + 密码登录，也可用于找回密码。</div>
    </RequestDialog>
  )
}

export function UnbindDialog({
  provider,
  ...dialog
}: SecurityDialogProps & { provider: 'email' | 'phone' }) {
  const { unbindEmail, unlinkPhone } = useAuth()
  const isEmail = provider === 'email'
  // There are no inputs; the form serves only for its busy flag, its error line and its guard
  // against a second submit.
  const form = useAccountForm({}, isEmail ? 'email' : undefined)
  const { name, loss } = UNBIND_TEXTS[provider]
  // No inputFault is passed, so it falls back to null and confirming goes straight to the request.
  return (
    <RequestDialog
      {...dialog}
      form={form}
      title={`解绑${name}`}
      message={`${loss}账号至少保留一种登录方式。`}
      labels={['确认解绑', '解绑中…']}
      danger
      request={isEmail ? unbindEmail : unlinkPhone}
      doneMessage={`${name}已解绑`}
    />
  )
}

interface RequestDialogProps extends SecurityDialogProps {
  /**
   * Picks only members whose types do not mention field names, so that forms with different fields
   * all fit.
   */
  form: Pick<AccountForm<string>, 'busy' | 'error' | 'submit'> & { reset: () => void }
  title: string
  message?: string
  /**
   * Picked by index: 0 while idle, 1 while the request runs.
   */
  labels: [confirm: string, working: string]
  danger?: boolean
  inputFault?: string | null
  /** Null when there is nothing to send: confirming then only closes the dialog. */
  request: (() => Promise<void>) | null
  doneMessage: string
  children?: ReactNode
}

/** A dialog that makes one request, and whose form starts afresh at each opening. */
function RequestDialog(props: RequestDialogProps) {
  const { open, onClose, form, labels, inputFault = null, request } = props
  // An effect event sees the latest form without being a dependency. The form object is new at
  // each render, so listing it below would reset the form at every keystroke.
  const reset = useEffectEvent(() => form.reset())
  // A layout effect runs before the browser paints, so the texts and the error from the last
  // opening are not seen.
  useLayoutEffect(() => {
    if (open) reset()
  }, [open])

  // Serves both the confirm button and the enter key; form.submit ignores a call while a request
  // is running.
  const confirm = () =>
    form.submit(inputFault, async () => {
      // The order matters: a rejected request throws here, so the dialog stays open and no success
      // is announced.
      await request?.()
      onClose()
      if (request) showAccountToast(props.doneMessage)
    })
  return (
    <ConfirmDialog
      open={open}
      title={props.title}
      message={props.message}
      confirmLabel={labels[form.busy ? 1 : 0]}
      confirmColor={props.danger ? 'var(--rose)' : 'var(--primary)'}
      cancelColor="var(--text-sec)"
      confirmDisabled={form.busy}
      onConfirm={confirm}
      onCancel={() => !form.busy && onClose()}
      // The back button also closes the dialog while its request runs.
      onBack={onClose}
    >
      <DialogForm disabled={form.busy} onSubmit={confirm}>
        {props.children}
        <ErrorLine error={form.error} />
      </DialogForm>
    </ConfirmDialog>
  )
}
