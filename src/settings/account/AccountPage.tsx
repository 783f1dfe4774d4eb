/*
 * Shows one of three things: the sign-in panel, the signed-in account, or the guest card that
 * leads to the panel. panelMode decides first and, when set, replaces the whole page; after that
 * the session status and user choose the view. The query can open the panel from the start, and
 * signing in, going back or collapsing sets the mode to null again.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router-dom'
import { useAuth } from '../../platform/account/AuthProvider'
import { type AuthUser, getSession } from '../../platform/account/session'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Button } from '../../ui/controls/Button'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow } from '../../ui/controls/SettingsRow'
import { Icon } from '../../ui/icons/Icon'
import { AccountActions } from './AccountActions'
import { ProfileCard } from './ProfileCard'
import { SignInPanel } from './SignInPanel'
import { useIdentities } from './useIdentities'
import type { EmailMode } from './useSignIn'

/** Who is signed in, or the way in. Other screens open its panel with `?mode=…&expand=1`. */
export function AccountPage() {
  const text = usePageText('account')
  const { status, user } = useAuth()
  const [query] = useSearchParams()
  /** The mode that the panel is asked for in; null while it is collapsed. */
  const [panelMode, setPanelMode] = useState<EmailMode | null>(() => {
    // Read once, for the first render; later changes to the query don't reopen a collapsed panel.
    // `?mode=register&expand=1` opens registration, any other mode with expand=1 opens sign-in,
    // and without expand=1 the mode is ignored.
    if (query.get('expand') !== '1') return null
    return query.get('mode') === 'register' ? 'register' : 'login'
  })
  // Or signing out would bring the panel back at once.
  if (status === 'authenticated' && panelMode) setPanelMode(null)
  const collapse = () => setPanelMode(null)
  // Must stay above the early return for the panel, as React needs the same hooks in the same
  // order on every render.
  const { goBack } = useBackTarget({
    onBack() {
      collapse()
      // panelMode is the value of this render, so it still tells whether the panel was open
      // although collapse has just been called.
      return panelMode !== null
    },
  })

  if (panelMode) {
    return (
      <SignInPanel initialMode={panelMode} onExpandedChange={collapse} onAuthenticated={collapse} />
    )
  }
  // While the status is loading, the user of the stored session stands in, so a returning user
  // sees the profile and not the loading note. An anonymous status overrides both sources, so no
  // leftover user is shown after signing out.
  const shownUser = status === 'anonymous' ? null : (user ?? getSession()?.user)
  return (
    <SettingsPage title={text('pageTitle', '账号')} back={goBack}>
      {shownUser && <SignedInView user={shownUser} />}
      {!shownUser && status === 'loading' && <p className="account-note muted">加载中…</p>}
      {status === 'anonymous' && (
        <section className="card account-guest">
          <Icon name="user" />
          <p className="sec">
            {text('loginPrompt', '已有账号？')}
            <Button variant="primary" small onClick={() => setPanelMode('login')}>
              登录
            </Button>
          </p>
          <Button variant="plain" small onClick={() => setPanelMode('register')}>
            去注册 ›
          </Button>
        </section>
      )}
    </SettingsPage>
  )
}

function SignedInView({ user }: { user: AuthUser }) {
  const { signOut, deleteAccount } = useAuth()
  // Until the identities are read, hasPassword below is undefined and AccountActions falls back to
  // its default of true. Afterwards it is true just when an email identity exists.
  const { identities } = useIdentities()
  // A nickname of blanks counts as none. The email then becomes the name, and the line under it is
  // left out so that it does not appear twice.
  const nickname = user.nickname.trim()
  return (
    <>
      <ProfileCard name={nickname || user.email}>
        {nickname && <p className="t-sub muted one-line">{user.email}</p>}
      </ProfileCard>
      <SettingsGroup>
        <SettingsRow
          title="账号与安全"
          chevron
          onClick={() => navigateTo(ROUTES.settingsAccountSecurity)}
        />
      </SettingsGroup>
      <AccountActions
        onSignOut={signOut}
        onDeleteAccount={deleteAccount}
        hasPassword={identities?.some(({ provider }) => provider === 'email')}
      />
    </>
  )
}
