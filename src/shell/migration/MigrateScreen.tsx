/*
 * Draws the guide for moving data over from the old app, with buttons to open that app, go on to
 * the restore settings, or skip. The state here follows just the attempt to open the old app. The
 * skip button, the header's back button and the phone's back button share one function that stores
 * the dismissal. Going on to the data settings stores nothing, so a later start may show the guide
 * again.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router-dom'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { ScrollView } from '../../ui/controls/ScrollView'
import { Icon } from '../../ui/icons/Icon'
import { dismissMigration, launchLegacyApp } from './legacyApp'
import './migrate.css'

/**
 * The order here gives the step numbers, and the titles serve as React keys, so they must differ.
 */
const MIGRATION_STEPS = [
  { title: '打开旧版', text: '桌面上的旧 Vantrel 先别删，打开它。' },
  { title: '导出备份', text: '设置 › 数据与备份 › 导出备份，等进度跑完。' },
  {
    title: '回新版恢复',
    text: '回到这里，设置 › 数据与备份 › 恢复，选刚导出的 .nuvik 文件。',
  },
]

/** Explains how the data of the former edition comes over: by a backup. */
export function MigrateScreen() {
  const navigate = useNavigate()
  // A new attempt sets 'opening' again, which also takes away the alert left by a failed one.
  const [launch, setLaunch] = useState<'idle' | 'opening' | 'failed'>('idle')

  // Replacing the history entry keeps a later step back from landing on the guide again.
  const dismiss = () => {
    dismissMigration()
    navigate(ROUTES.flashcardHome, { replace: true })
  }
  useHardwareBack(ROUTES.flashcardHome, () => {
    dismiss()
    return true
  })

  // No catch is needed for a refusal: launchLegacyApp turns a rejected bridge call into false, and
  // gives false at once in a browser. While the call runs, 'opening' disables the button, so a
  // second tap starts no second launch.
  const openLegacyApp = async () => {
    setLaunch('opening')
    setLaunch((await launchLegacyApp()) ? 'idle' : 'failed')
  }

  return (
    <div className="page">
      <SubPageHeader title="迁移旧数据" onBack={dismiss} />
      <ScrollView className="page-body column" contentClassName="migrate" wrapperTag="main">
        <section className="card">
          <h2 className="t-lead">这一版换了安装身份</h2>
          <p className="sec">
            包名和签名都变了，系统会把新旧两版当成两个独立应用：旧版里的卡片、书籍和进度不会自动出现在这里，
            新版本也读不到旧版的数据。需要导一次备份搬过来，数据才接得上。
          </p>
        </section>
        <section className="card">
          <h2 className="t-lead">三步搬完</h2>
          <ol className="migrate-steps">
            {MIGRATION_STEPS.map(({ title, text }, i) => (
              <li key={title}>
                <span className="migrate-number">{i + 1}</span>
                <div>
                  <h3>{title}</h3>
                  <p className="t-sub sec">{text}</p>
                </div>
              </li>
            ))}
          </ol>
        </section>
        {launch === 'failed' && (
          <p className="migrate-note" role="alert">
            <span className="phrase">没能拉起旧版，</span>
            <span className="phrase">可以自己在桌面上找到旧的 Vantrel 打开。</span>
          </p>
        )}
        <div className="migrate-actions">
          <Button variant="primary" disabled={launch === 'opening'} onClick={openLegacyApp}>
            {launch === 'opening' ? (
              '正在打开旧版…'
            ) : (
              <>
                <Icon name="share" size={20} />
                打开旧版导出
              </>
            )}
          </Button>
          <Button onClick={() => navigate(ROUTES.settingsData)}>我已导出，去恢复</Button>
          <Button variant="plain" small onClick={dismiss}>
            暂时跳过
          </Button>
        </div>
      </ScrollView>
    </div>
  )
}
