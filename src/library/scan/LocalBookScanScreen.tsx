/*
 * Shows the screen that searches the device for books and imports the chosen ones. State and
 * actions come from useLocalBookScan and are handed down together, so what is on screen follows
 * from the phase, the rows and the exclusions. Below an error banner comes a busy view, the
 * results or an empty state, tried in that order. The screen itself only keeps whether the user is
 * being asked to cancel a running import.
 */
import { useCallback, useEffect, useState } from 'react'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Banner } from '../../ui/controls/Banner'
import { Button, IconButton } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useDelayedSpinner } from '../../ui/delayedIndicator'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { useToast } from '../../ui/overlays/useToast'
import { localImportSummary } from './localImport'
import { ScanQuestionDialog } from './ScanQuestionDialog'
import { ScanResults } from './ScanResults'
import type { ScanState } from './scanState'
import { type BookScan, useLocalBookScan } from './useLocalBookScan'
import './localBookScanScreen.css'

interface ScanProps {
  state: ScanState
  scan: BookScan
}

export function LocalBookScanScreen() {
  const [state, scan] = useLocalBookScan()
  const { phase, rows, exclusions, question, summary } = state
  const [asksToCancel, setAsksToCancel] = useState(false)
  // Set while rendering, so React renders again at once with the dialog closed. Without it, an
  // import that ends by itself would leave the question open with nothing left to cancel.
  if (asksToCancel && phase !== 'importing') setAsksToCancel(false)

  const isSearching = phase === 'checking' || phase === 'scanning'
  // The spinner comes with a delay, so the refresh button can still be on screen when a search has
  // begun. Its click handler checks isSearching for that gap.
  const showsHeaderSpinner = useDelayedSpinner(isSearching)
  const showsBusyView = useDelayedSpinner(isSearching && rows.length === 0)
  // Exclusions count too: when every found file is excluded, the list must stay reachable so that
  // they can be restored.
  const hasList =
    phase !== 'checking' && phase !== 'no-permission' && rows.length + exclusions.length > 0

  const toast = useToast()
  // Keeps its identity between renders, since the effect below depends on it. A new function each
  // time would show the same summary again.
  const notify = useCallback(
    (message: string) => toast.show(message, { anchor: 'below-header', durationMs: 2600 }),
    [toast],
  )
  useEffect(() => {
    if (summary) notify(localImportSummary(summary))
  }, [summary, notify])

  // The same test opens the question and is the answer to the hook, so Back during an import asks
  // first, and in any other phase leaves the dialog closed.
  const { goBack } = useBackTarget({
    onBack() {
      setAsksToCancel(phase === 'importing')
      return phase === 'importing'
    },
  })

  return (
    <div className="page">
      <SubPageHeader title="本地书籍" onBack={goBack}>
        {showsHeaderSpinner ? (
          <span className="icon-btn">
            <Spinner />
          </span>
        ) : (
          <IconButton
            icon="refresh"
            size={20}
            label="重新扫描"
            disabled={phase === 'importing'}
            onClick={() => isSearching || scan.rescan()}
          />
        )}
      </SubPageHeader>
      <ScanError state={state} scan={scan} />
      {showsBusyView ? (
        <div className="state scan-busy">
          <Spinner />
          <p>{phase === 'checking' ? '正在检查权限…' : '正在扫描本地书籍…'}</p>
        </div>
      ) : hasList ? (
        <ScanResults state={state} scan={scan} notify={notify} />
      ) : (
        <NothingListed state={state} scan={scan} />
      )}

      {question && <ScanQuestionDialog question={question} scan={scan} />}
      <ConfirmDialog
        open={asksToCancel}
        title="取消导入？"
        message="已导入的书会保留，其余不再处理。"
        confirmLabel="取消导入"
        cancelLabel="继续导入"
        onConfirm={() => {
          setAsksToCancel(false)
          scan.cancelImport()
        }}
        onCancel={() => setAsksToCancel(false)}
      />
    </div>
  )
}

function ScanError({ state: { error, phase }, scan }: ScanProps) {
  if (!error) return null
  // Hands the sign-in page this route as the place the user came from.
  const signIn = () => navigateTo(ROUTES.signIn('login'), { state: { from: ROUTES.bookScan } })
  const actions = (
    <>
      {error.action === 'login' && (
        <Button small variant="plain" onClick={signIn}>
          去登录
        </Button>
      )}
      {phase === 'ready' && (
        <Button small variant="plain" onClick={scan.rescan}>
          重新扫描
        </Button>
      )}
    </>
  )
  return (
    <div className="scan-error column">
      <Banner tone="error" actions={actions}>
        {error.message}
      </Banner>
    </div>
  )
}

function NothingListed({ state: { phase }, scan }: ScanProps) {
  if (phase === 'no-permission') {
    return (
      <StateMessage
        icon="lock"
        title="需要「所有文件访问」权限"
        text={['开启后可在全盘查找 EPUB / TXT 并批量导入。', '也可以在书架点「导入」逐本选择。']}
      >
        <Button small variant="primary" onClick={scan.openPermDialog}>
          开启所有文件访问
        </Button>
      </StateMessage>
    )
  }
  // While a search or an import runs, nothing is shown here. Saying that no books were found is
  // only right once the phase is ready.
  if (phase !== 'ready') return null
  return (
    <StateMessage icon="folder" title="未找到书籍" text="全盘扫描未发现 EPUB / TXT 文件">
      <Button small onClick={scan.rescan}>
        重新扫描
      </Button>
    </StateMessage>
  )
}
