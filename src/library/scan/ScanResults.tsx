/*
 * Shows the scan's rows or its exclusions, whichever the chosen filter asks for, and lets the user
 * select, import, exclude and restore. Selection, filter and progress live in the scan's state and
 * change through its methods; only the pressed file and the question about clearing are kept here.
 * A long press on a row opens the sheet for excluding, and the outcome comes back as a short
 * message.
 */
import { useCallback, useState } from 'react'
import type { ScannedBookFile } from '../../platform/nativeBridge'
import { Banner } from '../../ui/controls/Banner'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { formatCount } from '../../utils/text/formatCount'
import { ScanExcludeSheet } from './ScanExcludeSheet'
import { ScanExclusionList } from './ScanExclusionList'
import { ScanFileRow } from './ScanFileRow'
import type { ScanExclusion } from './scanExclusions'
import { SCAN_FILTERS, type ScanFilter } from './scannedBooks'
import type { ScanRow } from './scanRows'
import type { ScanState } from './scanState'
import type { BookScan } from './useLocalBookScan'

interface ScanResultsProps {
  state: ScanState
  scan: BookScan
  notify: (message: string) => void
}

/**
 * By the type of the exclusion, then by whether it was added or had been there before.
 */
const EXCLUSION_TEXTS = {
  file: { added: '已从列表中排除，本机文件未删除', known: '这本已在排除范围内，无需重复操作' },
  dir: { added: '该文件夹已排除，本机文件未删除', known: '该文件夹已在排除范围内，无需重复操作' },
}

/** The found files under their filters, with the bar that imports the selected ones. */
export function ScanResults({ state, scan, notify }: ScanResultsProps) {
  const { phase, rows, exclusions, filter, selection } = state
  // Closing only turns "open" off and keeps the file, so the sheet stays mounted and still has its
  // title while it closes.
  const [pressed, setPressed] = useState<{ file: ScannedBookFile; open: boolean }>()
  const [asksToClear, setAsksToClear] = useState(false)
  // Must stay the same function between renders, or each memoised row would be drawn again
  // whenever this component is.
  const offerExclusion = useCallback(({ file }: ScanRow) => setPressed({ file, open: true }), [])

  // Serves the list and the counts on the chips alike. With rows of status "new", "new" and
  // "inShelf", "all" gives three and "new" gives two. Exclusions aren't rows, so their chip counts
  // the exclusions instead.
  const rowsOf = (key: ScanFilter) => rows.filter(({ status }) => key === 'all' || key === status)
  const visibleRows = rowsOf(filter)
  // Covers the import only. During a scan the list is made inert as a whole, so rows left from
  // before can be seen but not used.
  const locked = phase === 'importing'
  const notifyFailure = () => notify('操作失败，请重试')
  // The scan answers whether the exclusion changed anything: false means that the path was covered
  // already, which gets its own message. A rejected promise leads to the general failure message.
  const exclude = (entry: ScanExclusion) =>
    scan.excludePath(entry).then((changed) => {
      notify(EXCLUSION_TEXTS[entry.type][changed ? 'added' : 'known'])
    }, notifyFailure)

  return (
    <>
      <div className="scan-filters column">
        {SCAN_FILTERS.map(({ key, label }) => (
          <Chip
            key={key}
            selected={key === filter}
            count={(key === 'excluded' ? exclusions : rowsOf(key)).length}
            onClick={() => scan.setFilter(key)}
          >
            {`${label} `}
          </Chip>
        ))}
      </div>
      <main className="page-body scan-body">
        <div className="column scan-list" inert={phase === 'scanning'}>
          {state.scan?.info.truncated && (
            <Banner tone="warning">文件过多，结果已截断，仅展示部分扫描结果</Banner>
          )}
          {filter === 'excluded' ? (
            <ScanExclusionList
              exclusions={exclusions}
              locked={locked}
              onRestore={(entry) => scan.restoreExclusion(entry).catch(notifyFailure)}
              onClear={() => setAsksToClear(true)}
            />
          ) : visibleRows.length === 0 ? (
            <p className="state t-sub muted">该分类下没有书籍</p>
          ) : (
            <div className="inset-grouped">
              {visibleRows.map((row) => (
                <ScanFileRow
                  key={row.id}
                  row={row}
                  selected={selection.has(row.id)}
                  locked={locked}
                  onToggle={scan.toggleSelect}
                  onLongPress={offerExclusion}
                />
              ))}
            </div>
          )}
        </div>
      </main>
      {filter !== 'excluded' && <ScanActionBar state={state} scan={scan} />}

      {pressed && (
        <ScanExcludeSheet
          {...pressed}
          onExclude={exclude}
          onClose={() => setPressed({ ...pressed, open: false })}
        />
      )}
      <ConfirmDialog
        open={asksToClear}
        title="清空全部排除？"
        message={`${exclusions.length} 条排除规则将被移除，相关书籍重新回到扫描列表。本机文件不受影响。`}
        confirmLabel="清空"
        onConfirm={() => {
          // Closes the question at once, without waiting for the clearing to finish; success or
          // failure is told by the message that follows.
          setAsksToClear(false)
          scan.clearExclusions().then(() => notify('已清空全部排除'), notifyFailure)
        }}
        onCancel={() => setAsksToClear(false)}
      />
    </>
  )
}

/**
 * Progress decides between the two forms of the bar: with it, the current book and a cancel
 * button; without it, the selection and the buttons to select and import.
 */
function ScanActionBar({ state, scan }: Omit<ScanResultsProps, 'notify'>) {
  const { progress, selection } = state
  // Anything but ready counts, so neither button works during a scan, nor in an import that has no
  // progress to show. When ready, a selection of 3 enables importing and puts the 3 on the button,
  // while an empty one disables it and asks for a choice.
  const isBusy = state.phase !== 'ready'
  return (
    <div className="dock">
      {progress ? (
        <div className="scan-actions num">
          <p className="row-main" role="status">
            第 {formatCount(progress.current)} / {formatCount(progress.total)} 本
            <span className="row-sub">{progress.name}</span>
          </p>
          <Button onClick={scan.cancelImport}>取消</Button>
        </div>
      ) : (
        <div className="scan-actions num">
          <p className="row-main">已选 {selection.size}</p>
          <Button disabled={isBusy} onClick={scan.toggleSelectAllNew}>
            全选
          </Button>
          <Button
            variant="primary"
            disabled={isBusy || selection.size === 0}
            onClick={scan.startImport}
          >
            {selection.size > 0 ? `导入 ${formatCount(selection.size)} 本` : '请选择书籍'}
          </Button>
        </div>
      )}
    </div>
  )
}
