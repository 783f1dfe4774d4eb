/*
 * Draws the card that takes the user through a required update. The installer hook owns the phase,
 * the progress and the messages; this component turns the phase into a title and a body, and its
 * buttons call back into the hook. Nothing here closes the card: the ways out are installing,
 * downloading in the browser or leaving the app, and which of them are offered depends on the
 * phase.
 */
import { useRef } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { downloadPercent } from '../../platform/updates/packageFacts'
import type { UpdateInfo } from '../../platform/updates/updateFeed'
import { useUpdateInstaller } from '../../platform/updates/useUpdateInstaller'
import { Button } from '../../ui/controls/Button'
import { ProgressBar } from '../../ui/controls/Progress'
import { useModalFocus } from '../../ui/overlays/modalFocus'
import { formatMegabytes } from '../../utils/byteSize'
import { factLine } from '../../utils/text/factLine'
import './updates.css'

/** Stands in place of the whole app while the installed build is too old. */
export function ForceUpdateScreen({ info }: { info: UpdateInfo }) {
  const installer = useUpdateInstaller(info)
  const cardRef = useRef<HTMLDivElement>(null)
  // The callback does nothing because the card has no closed state.
  const modalHandlers = useModalFocus(cardRef, true, () => {})
  // The size is optional in the update data, so the formatter may be handed undefined.
  const size = formatMegabytes(info.size)
  const version = `v${info.versionName}`
  const { phase, progress, currentLabel, errMsg, permHint } = installer
  // Null means that no share can be told. The bar then stands at a fixed 40% and the text shows
  // words instead of a number; with 41, the bar gets 0.41 and the text reads 41%.
  const percent = downloadPercent(progress)

  // A new phase needs an entry here as well as a body below. The text is both the heading and the
  // dialog's accessible name, so the two change together.
  const title = {
    prompt: '版本过旧，需要更新',
    downloading: '正在下载新版本',
    permission: '需要安装权限',
    error: '更新未完成',
  }[phase]
  // Shared by the prompt and error phases. The permission phase goes without it, since the package
  // is already on the phone by then.
  const browserButton = <Button onClick={installer.openBrowserDownload}>浏览器下载</Button>
  // Offered while prompting and downloading. A refused exit is swallowed, and the card simply
  // stays.
  const exitButton = (
    <Button variant="plain" onClick={() => nativeBridge.app.exitApp().catch(() => {})}>
      退出应用
    </Button>
  )

  // The reason is trimmed before it is tested, so one made of spaces falls back on the standard
  // sentence just as a missing one does. An empty error message likewise gives way to a general
  // one.
  return (
    <div className="force-update">
      <div
        ref={cardRef}
        role="alertdialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        className="force-update-card"
        {...modalHandlers}
      >
        <h1 className="t-title">{title}</h1>
        {phase === 'prompt' && (
          <>
            <p className="update-meta">
              {factLine(currentLabel && `当前 ${currentLabel}`, `最新 ${version}`, size)}
            </p>
            <div className="update-notes force-update-reason">
              {info.forceUpdateReason?.trim() ||
                `当前版本已停止服务，部分功能不可用。更新到 ${version} 后可继续使用。`}
            </div>
            <div className="force-update-actions">
              <Button variant="primary" onClick={installer.beginDownload}>
                立即更新
              </Button>
              {browserButton}
              {exitButton}
            </div>
          </>
        )}
        {phase === 'downloading' && (
          <>
            <p className="update-meta">{factLine(version, size)}</p>
            <ProgressBar thick value={(percent ?? 40) / 100} label="下载进度" />
            <p className="update-meta">{percent === null ? '下载中…' : `${percent}%`}</p>
            <p className="t-sub sec">下载完成后将自动打开安装界面</p>
            <div className="force-update-actions">{exitButton}</div>
          </>
        )}
        {phase === 'permission' && (
          <>
            <p className="sec">
              安装包已下载完成。请在系统设置中允许「安装未知应用」，然后返回继续。
            </p>
            {permHint && (
              <p className="update-hint" role="alert">
                {permHint}
              </p>
            )}
            <div className="force-update-actions">
              <Button variant="primary" onClick={installer.goInstallSettings}>
                去开启设置
              </Button>
              <Button onClick={installer.retryFromPermission}>我已开启，继续安装</Button>
            </div>
          </>
        )}
        {phase === 'error' && (
          <>
            <p className="sec" role="alert">
              {errMsg || '发生未知错误'}
            </p>
            <div className="force-update-actions">
              <Button variant="primary" onClick={installer.beginDownload}>
                重试
              </Button>
              {browserButton}
            </div>
          </>
        )}
      </div>
    </div>
  )
}
