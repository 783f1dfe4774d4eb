/*
 * Lets a signed-in user change the nickname and bind or unbind email and phone. The identities
 * drive the page: whether each provider is found decides the row's text, its button and the dialog
 * it opens. A single state value names the open dialog, so two cannot be open together. If the
 * identities could not be read, a retry row takes the place of both sign-in rows.
 */
import { useEffect, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'
import { maskPhone } from '../../platform/account/accountRules'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { Button } from '../../ui/controls/Button'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { SettingsGroup, SettingsRow } from '../../ui/controls/SettingsRow'
import { ProfileCard } from './ProfileCard'
import { BindEmailDialog, BindPhoneDialog, NicknameDialog, UnbindDialog } from './securityDialogs'
import { useIdentities } from './useIdentities'

type DialogName = 'nickname' | 'bindPhone' | 'unbindPhone' | 'bindEmail' | 'unbindEmail'

/** The nickname, and the two ways to sign in. */
export function AccountSecurityPage() {
  const text = usePageText('accountSecurity')
  const { status, user } = useAuth()
  const { identities, isAsking, ask } = useIdentities()
  const [openDialog, setOpenDialog] = useState<DialogName | null>(null)
  // Undefined has two meanings, not bound and not read yet. The rows that would show "未绑定" are
  // therefore rendered just when identities exist.
  const email = identities?.find(({ provider }) => provider === 'email')?.identifier
  const phone = identities?.find(({ provider }) => provider === 'phone')?.identifier

  useHardwareBack(ROUTES.settingsAccount)
  useEffect(() => {
    // Leaves the page once there is no account, for instance when the session ends while it is
    // open. A loading status does not trigger it, so opening the page directly waits for the
    // answer.
    if (status === 'anonymous') goBackTo(ROUTES.settingsAccount)
  }, [status])

  // Supplies the open and onClose props that every dialog below takes, bound to its name.
  const dialog = (name: DialogName) => ({
    open: openDialog === name,
    // A request that ends late must not close a dialog that was opened since.
    onClose: () => setOpenDialog((current) => (current === name ? null : current)),
  })
  // The badge names the phone just when it is the sole way in; with both bound it reads "邮箱". The
  // phone number is masked before it reaches the row, whereas the email is shown in full.
  return (
    <SettingsPage title={text('pageTitle', '账号与安全')} back={ROUTES.settingsAccount}>
      <ProfileCard name={user?.nickname || '—'}>
        {identities && (
          <span className="badge">当前登录方式：{phone && !email ? '手机号' : '邮箱'}</span>
        )}
      </ProfileCard>
      <SettingsGroup label="资料">
        <SettingsRow
          title={text('nicknameLabel', '昵称')}
          control="修改"
          chevron
          onClick={() => setOpenDialog('nickname')}
        />
      </SettingsGroup>
      <SettingsGroup label="登录方式">
        {identities ? (
          <>
            <IdentityRow
              label={text('emailLabel', '邮箱')}
              identifier={email}
              onClick={() => setOpenDialog(email ? 'unbindEmail' : 'bindEmail')}
            />
            <IdentityRow
              label={text('phoneLabel', '手机号')}
              identifier={phone && maskPhone(phone)}
              onClick={() => setOpenDialog(phone ? 'unbindPhone' : 'bindPhone')}
            />
          </>
        ) : (
          <SettingsRow
            title={isAsking ? '加载中…' : '登录方式没有读到'}
            sub={isAsking ? undefined : '请检查网络后重试'}
            control={
              <Button small variant="soft" disabled={isAsking} onClick={ask}>
                重试
              </Button>
            }
          />
        )}
      </SettingsGroup>
      <NicknameDialog {...dialog('nickname')} />
      <BindPhoneDialog {...dialog('bindPhone')} />
      <UnbindDialog {...dialog('unbindPhone')} provider="phone" />
      <BindEmailDialog {...dialog('bindEmail')} />
      <UnbindDialog {...dialog('unbindEmail')} provider="email" />
    </SettingsPage>
  )
}

interface IdentityRowProps {
  label: string
  /**
   * Undefined when this way to sign in is not bound, which switches the row to its bind form.
   */
  identifier: string | undefined
  onClick: () => void
}

function IdentityRow({ label, identifier, onClick }: IdentityRowProps) {
  // One value settles three things: the verified badge, the button's colour and its wording. The
  // row does not know which dialog follows; the page picks that in onClick by the same test.
  const control = (
    <>
      {identifier && <span className="badge badge-ok">已验证</span>}
      <Button small variant={identifier ? 'danger' : 'soft'} onClick={onClick}>
        {identifier ? '解绑' : '绑定'}
      </Button>
    </>
  )
  return <SettingsRow title={label} sub={identifier ?? '未绑定'} control={control} />
}
