/*
 * Draws the sign-in page and leaves its state and requests to useSignIn. The tabs choose between
 * e-mail and phone, and within e-mail a second switch chooses between login and registering. The
 * whole result of the hook is spread into the form for the chosen method, so both forms work on
 * the same values and toggles. Submitting goes from the page's form to the handler that the hook
 * picked for the current action.
 */
import { Link } from 'react-router-dom'
import { ROUTES } from '../../platform/navigation/routes'
import { Button, IconButton } from '../../ui/controls/Button'
import { FilterTabs } from '../../ui/controls/SegmentedControl'
import { AuthScreen } from './AuthScreen'
import { ConsentLine } from './ConsentLine'
import { CodeField, EmailField, ErrorLine, PasswordField, PhoneField } from './fields'
import { type EmailMode, type SignIn, useSignIn } from './useSignIn'

interface SignInPanelProps {
  /**
   * A later change of this prop also switches the mode, because useSignIn copies it into its
   * state.
   */
  initialMode?: EmailMode
  /**
   * This component only passes false, when the corner button is pressed.
   */
  onExpandedChange: (expanded: boolean) => void
  /**
   * Runs after the success toast, once the sign-in or sign-up request has resolved.
   */
  onAuthenticated: () => void
}

/**
 * `as const` keeps the values as literal types, so that chooseMethod accepts them without a cast.
 */
const METHODS = [
  { value: 'email', label: '邮箱' },
  { value: 'phone', label: '手机号' },
] as const
const EMAIL_MODES = [
  { value: 'login', label: '登录' },
  { value: 'register', label: '注册' },
] as const
/**
 * Keyed by the hook's action, so each action needs an entry. The phone method gives phone whatever
 * the e-mail mode is; the e-mail method gives login or register.
 */
const TEXTS = {
  phone: { title: '登录或创建账号', submit: '登录 / 注册', busy: '登录中…' },
  login: { title: '登录你的学习账号', submit: '登录', busy: '登录中…' },
  register: { title: '创建你的学习账号', submit: '注册并登录', busy: '注册中…' },
}

/** Signing in or creating an account, by e-mail or by mobile number. */
export function SignInPanel({
  initialMode = 'login',
  onExpandedChange,
  onAuthenticated,
}: SignInPanelProps) {
  const signIn = useSignIn(initialMode, onAuthenticated)
  const { form, method } = signIn
  const texts = TEXTS[signIn.action]
  return (
    <AuthScreen
      corner={
        <IconButton icon="chevron-down" label="收起登录" onClick={() => onExpandedChange(false)} />
      }
      title={texts.title}
      intro={method === 'phone' ? '未注册的手机号将自动创建账号' : undefined}
      onSubmit={signIn.submit}
    >
      <div className="segmented" role="tablist" aria-label="登录方式">
        {METHODS.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            role="tab"
            aria-selected={value === method}
            onClick={() => signIn.chooseMethod(value)}
          >
            {label}
          </button>
        ))}
      </div>
      {method === 'phone' ? <PhoneForm {...signIn} /> : <EmailForm {...signIn} />}
      <ErrorLine error={form.error} />
      <Button type="submit" variant="primary" block disabled={!signIn.canSubmit}>
        {form.busy ? texts.busy : texts.submit}
      </Button>
    </AuthScreen>
  )
}

/**
 * One request serves known and new numbers alike, so consent is asked for here every time, while
 * the e-mail form asks only when registering.
 */
function PhoneForm({ form, smsSender, sendSmsCode, toggles, toggle }: SignIn) {
  return (
    <>
      <PhoneField {...form.bind('phone')} />
      <CodeField {...form.bind('smsCode')} sender={smsSender} onSend={sendSmsCode} />
      <ConsentLine ticked={toggles.phoneConsent} onChange={toggle('phoneConsent')} />
    </>
  )
}

function EmailForm({
  form,
  mode,
  chooseMode,
  emailSender,
  sendEmailCode,
  toggles,
  toggle,
}: SignIn) {
  // Registering adds the code, the repeated password and the consent line, and tells password
  // managers to offer a new password instead of a saved one.
  const registering = mode === 'register'
  return (
    <>
      <FilterTabs label="登录或注册" choices={EMAIL_MODES} value={mode} onChange={chooseMode} />
      <EmailField {...form.bind('email')} />
      {registering && (
        <CodeField {...form.bind('emailCode')} sender={emailSender} onSend={sendEmailCode} />
      )}
      <PasswordField
        {...form.bind('password')}
        label="密码"
        autoComplete={registering ? 'new-password' : 'current-password'}
        placeholder={registering ? '8–16 位' : '输入密码'}
        shown={toggles.passwordShown}
        onShownChange={toggle('passwordShown')}
      />
      {registering ? (
        <>
          <PasswordField
            {...form.bind('confirmation')}
            label="确认密码"
            secretName="确认密码"
            placeholder="再次输入密码"
            shown={toggles.confirmationShown}
            onShownChange={toggle('confirmationShown')}
          />
          <ConsentLine ticked={toggles.registerConsent} onChange={toggle('registerConsent')} />
        </>
      ) : (
        <Link className="account-forgot t-sub" to={ROUTES.settingsAccountReset}>
          忘记密码？
        </Link>
      )}
    </>
  )
}
