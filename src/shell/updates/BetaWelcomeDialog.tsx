/*
 * Shows a welcome dialog on phones shortly after mounting, if the update module says it is still
 * due. Closing it records that it was shown. That module is imported when it is needed, so drawing
 * this component does not load it.
 */
import { useEffect, useState } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import './updates.css'

const WELCOME_DELAY_MS = 800

/**
 * The titles double as React keys and must differ; the const assertion keeps the icon names as
 * literal types instead of plain strings.
 */
const NEWS = [
  {
    icon: 'phone',
    title: '数据保存在本机',
    text: '学习数据只存在设备本地，卸载或清除应用数据将无法找回。',
  },
  {
    icon: 'import',
    title: '请定期备份',
    text: '测试期间功能可能不稳定，建议定期在「设置 → 数据备份」中导出备份。',
  },
] as const

/** Tells users of the beta edition, once, where their data is. */
export function BetaWelcomeDialog() {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    if (!nativeBridge.isNative()) return
    let wanted = true
    // Clearing the timer cannot stop a check that has already begun, so the flag also discards an
    // answer that arrives after unmounting.
    const timer = setTimeout(async () => {
      const isDue = await isWelcomeDue().catch(() => false)
      if (wanted && isDue) setOpen(true)
    }, WELCOME_DELAY_MS)
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [])

  // Closes at once without waiting for storage. If storing fails, the welcome may come back at a
  // later start.
  const dismiss = () => {
    setOpen(false)
    rememberWelcome().catch(() => {})
  }
  return (
    <ModalDialog
      open={open}
      onClose={dismiss}
      title="欢迎使用 Vantrel 测试版"
      footerSeparator={false}
      footer={
        <Button variant="primary" block onClick={dismiss}>
          我知道了
        </Button>
      }
    >
      <p className="sec">感谢参与测试，两点需要先知道：</p>
      <ul className="beta-news">
        {NEWS.map(({ icon, title, text }) => (
          <li key={title}>
            <span className="tile">
              <Icon name={icon} />
            </span>
            <div>
              <h3>{title}</h3>
              <p>{text}</p>
            </div>
          </li>
        ))}
      </ul>
    </ModalDialog>
  )
}

/**
 * UpdatePrompt asks the same question and holds its own sheet back while this welcome is due.
 */
async function isWelcomeDue(): Promise<boolean> {
  return (await import('../../platform/updates/checkForUpdate')).isBetaWelcomeDue()
}

async function rememberWelcome(): Promise<void> {
  await (await import('../../platform/updates/checkForUpdate')).markBetaWelcomeShown()
}
