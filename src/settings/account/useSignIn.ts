/*
 * Keeps the state of the sign-in panel and turns it into one of three requests: phone sign-in,
 * e-mail login or registering. The method and the mode together give the action, which picks the
 * submit handler and the consent that it needs. The handlers check the input, send the request
 * through the shared form, then show a toast and report success to the caller. All values sit in
 * one form, so switching the method loses nothing.
 */
import { useEffect, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import { requestEmailCode } from '../../platform/account/accountApi'
import { ServerError } from '../../utils/network/serverRequest'
import { checkCode, checkEmail, checkNewPassword, checkPhone, prepareEmail } from './accountInput'
import { ACCEPTED_TERMS } from './ConsentLine'
import { showAccountToast, useAccountForm, useCodeSender } from './useAccountForm'

export type EmailMode = 'login' | 'register'
export type SignIn = ReturnType<typeof useSignIn>

/**
 * Kept apart from the other fields because a change of mode empties just these.
 */
const EMPTY_SECRETS = { emailCode: '', password: '', confirmation: '' }
const EMPTY_FORM = { email: '', phone: '', smsCode: '', ...EMPTY_SECRETS }
const NO_TOGGLES = {
  phoneConsent: false,
  registerConsent: false,
  passwordShown: false,
  confirmationShown: false,
}

/** State and requests of the sign-in panel. What was entered survives a change of method. */
export function useSignIn(initialMode: EmailMode, onAuthenticated: () => void) {
  const auth = useAuth()
  const form = useAccountForm(EMPTY_FORM)
  // Two senders keep separate countdowns, so waiting for one kind of code does not block the
  // other; both report faults to the one form.
  const emailSender = useCodeSender(form)
  const smsSender = useCodeSender(form)
  const [method, setMethod] = useState<'email' | 'phone'>('email')
  const [mode, setMode] = useState(initialMode)
  // State ignores a changed starting value after mount, so this carries a later change of the prop
  // over.
  useEffect(() => setMode(initialMode), [initialMode])
  const [toggles, setToggles] = useState(NO_TOGGLES)

  const { password, confirmation } = form.values
  const email = prepareEmail(form.values.email)
  const phone = form.values.phone.trim()
  // The phone method wins over the mode: phone with register gives phone, e-mail with register
  // gives register.
  const action = method === 'phone' ? method : mode
  const consented = { phone: toggles.phoneConsent, register: toggles.registerConsent, login: true }

  // Used for the code request and for registering. It rethrows, so the failure still reaches the
  // error line while the form changes to login.
  const turnToLoginIfRegistered = (failure: unknown): never => {
    if (failure instanceof ServerError && failure.code === 'email_already_registered') {
      // Not chooseMode, which would empty the password: the user can go on to log in with what is
      // already typed.
      setMode('login')
    }
    throw failure
  }
  // The toast and the callback run only after the request resolves; a rejection skips both.
  const enter = (inputFault: string | null, request: () => Promise<unknown>, message: string) =>
    form.submit(inputFault, async () => {
      await request()
      showAccountToast(message)
      onAuthenticated()
    })
  const submits = {
    phone() {
      const code = form.values.smsCode.trim()
      const request = () => auth.signInPhone({ phone, code, ...ACCEPTED_TERMS })
      return enter(checkPhone(phone) ?? checkCode(code), request, '登录成功')
    },
    login() {
      // Login asks only for some password; the length rule applies to new ones.
      const fault = checkEmail(email) ?? (password ? null : '请输入密码')
      return enter(fault, () => auth.signIn(email, password), '登录成功')
    },
    register() {
      const code = form.values.emailCode.trim()
      const fault = checkEmail(email) ?? checkCode(code) ?? checkNewPassword(password, confirmation)
      const request = () =>
        auth.signUp({ email, code, password, ...ACCEPTED_TERMS }).catch(turnToLoginIfRegistered)
      return enter(fault, request, '注册成功，已登录')
    },
  }

  return {
    form,
    method,
    mode,
    action,
    toggles,
    emailSender,
    smsSender,
    /** A browser submits no form whose submit button is disabled, so this also holds the enter key. */
    canSubmit: consented[action] && !form.busy,
    submit: submits[action],
    // Takes the name first and returns the handler, so the result can be passed straight to
    // onChange.
    toggle: (name: keyof typeof NO_TOGGLES) => (on: boolean) =>
      setToggles((current) => ({ ...current, [name]: on })),
    // The error line and the toasts belong to the method being left, while the typed values and
    // running countdowns stay.
    chooseMethod(next: typeof method) {
      setMethod(next)
      form.clearError()
      emailSender.hideToast()
      smsSender.hideToast()
    },
    chooseMode(next: EmailMode) {
      setMode(next)
      form.clearError()
      // Empties the code and both passwords but keeps the e-mail address and the phone fields.
      form.change(EMPTY_SECRETS)
    },
    sendEmailCode: () =>
      emailSender.send(checkEmail(email), () =>
        requestEmailCode(email, 'register').catch(turnToLoginIfRegistered),
      ),
    sendSmsCode: () => smsSender.send(checkPhone(phone), () => auth.requestSmsCode(phone, 'login')),
  }
}
