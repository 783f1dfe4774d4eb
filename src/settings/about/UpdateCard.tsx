/*
 * Draws the update offer and each stage that follows it. useUpdateInstaller holds the state, and
 * its phase selects one of four views: prompt, downloading, permission or error. The buttons just
 * call the installer, whose next phase replaces the view. The card itself remembers nothing but
 * whether this version has been ignored.
 */
import { useState } from 'react'
import { ignoreUpdateVersion } from '../../platform/updates/checkForUpdate'
import { downloadPercent } from '../../platform/updates/packageFacts'
import type { UpdateInfo } from '../../platform/updates/updateFeed'
import { useUpdateInstaller } from '../../platform/updates/useUpdateInstaller'
import { Button } from '../../ui/controls/Button'
import { ProgressBar } from '../../ui/controls/Progress'
import { formatMegabytes } from '../../utils/byteSize'
import { factLine } from '../../utils/text/factLine'
import './about.css'

/** Offers a newer build and follows its download and installation. */
export function UpdateCard({ info }: { info: UpdateInfo }) {
  const installer = useUpdateInstaller(info)
  const { phase, currentLabel, errMsg, permHint } = installer
  const [ignored, setIgnored] = useState(false)
  const size = formatMegabytes(info.size)
  // Null when there is no percentage to show. The bar then stands at a fixed 40 % and the text
  // names no number; at 73 the bar gets 0.73 and the text reads "73%".
  const percent = downloadPercent(installer.progress)
  // The test on currentLabel keeps a bare "当前" from appearing when the installed version is
  // unknown.
  const meta = factLine(currentLabel && `当前 ${currentLabel}`, size)

  const ignore = () => {
    // Set before the request, so the button is disabled at once and a second tap does not send
    // another. It is not set back if storing the choice fails; that error is swallowed, as nothing
    // on the card depends on it.
    setIgnored(true)
    ignoreUpdateVersion(info.versionCode).catch(() => {})
  }

  // In the permission view the package is already downloaded, so its second button continues with
  // retryFromPermission and does not begin a new download. The error view does start over through
  // beginDownload, with a download in the browser as the other way out. An empty errMsg falls back
  // to a general sentence.
  return (
    <section className="group card update-card">
      {phase === 'prompt' && (
        <>
          <header>
            <h2 className="t-lead">发现新版本 v{info.versionName}</h2>
            <Button variant="plain" small disabled={ignored} onClick={ignore}>
              忽略此版本
            </Button>
          </header>
          {meta && <p className="t-sub muted">{meta}</p>}
          {info.releaseNotes && <p className="update-card-notes">{info.releaseNotes}</p>}
          <Button variant="primary" block onClick={installer.beginDownload}>
            下载并安装
          </Button>
        </>
      )}
      {phase === 'downloading' && (
        <>
          <h2 className="t-lead">正在下载新版本</h2>
          <p className="t-sub muted">{factLine(`v${info.versionName}`, size)}</p>
          <ProgressBar thick value={(percent ?? 40) / 100} label="下载进度" />
          <p className="t-sub sec">
            {percent === null ? '下载中…' : `${percent}%`} · 下载完成后将自动打开安装界面
          </p>
        </>
      )}
      {phase === 'permission' && (
        <>
          <h2 className="t-lead">需要安装权限</h2>
          <p className="sec">
            安装包已下载完成。请在系统设置中允许「安装未知应用」，然后返回继续。
          </p>
          {permHint && (
            <p className="t-sub settings-danger" role="alert">
              {permHint}
            </p>
          )}
          <Button variant="primary" onClick={installer.goInstallSettings}>
            去开启设置
          </Button>
          <Button onClick={installer.retryFromPermission}>我已开启，继续安装</Button>
        </>
      )}
      {phase === 'error' && (
        <>
          <h2 className="t-lead">更新未完成</h2>
          <p className="sec" role="alert">
            {errMsg || '发生未知错误'}
          </p>
          <Button variant="primary" onClick={installer.beginDownload}>
            重试
          </Button>
          <Button onClick={installer.openBrowserDownload}>浏览器下载</Button>
        </>
      )}
    </section>
  )
}
