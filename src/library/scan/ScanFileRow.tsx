/*
 * Draws one found file as a label around its checkbox, so a tap on the row toggles the selection,
 * while a long touch calls onLongPress. Both handlers come from the list, and the badges at the
 * end show the file's standing and format.
 */
import { memo, useEffect, useRef } from 'react'
import { bookFormatFromFileName } from '../../db/books/bookFiles'
import { Checkbox } from '../../ui/controls/Checkbox'
import { ScanBadge, ScanFormatBadge } from './ScanBadge'
import { formatFileSize, SCAN_LONG_PRESS_MS } from './scannedBooks'
import { isSelectable, type ScanRow } from './scanRows'

interface ScanFileRowProps {
  row: ScanRow
  selected: boolean
  /** An import runs. */
  locked: boolean
  /**
   * Takes the row as an argument so that the list can give all rows the same function. A closure
   * made for each row would differ at every render and defeat the memo.
   */
  onToggle: (row: ScanRow) => void
  onLongPress: (row: ScanRow) => void
}

const AMBER = { color: 'var(--amber)', bg: 'var(--amber-bg)' }
/**
 * Keyed by both the passing states of an import and the lasting statuses of a file, so one lookup
 * serves either.
 */
const BADGES = {
  importing: { text: '导入中', color: 'var(--primary)', bg: 'var(--primary-soft)' },
  failed: { text: '失败', color: 'var(--rose)', bg: 'var(--rose-bg)' },
  inShelf: { text: '已在书架', color: 'var(--emerald)', bg: 'var(--emerald-bg)' },
  inTrash: { text: '在回收站', ...AMBER },
  new: { text: '未导入', color: 'var(--text-sec)', bg: 'var(--surface)' },
}

/** Memoised, since a device may hold thousands of files and an import changes one at a time. */
export const ScanFileRow = memo(function ScanFileRow({
  row,
  selected,
  locked,
  onToggle,
  onLongPress,
}: ScanFileRowProps) {
  const { file, state } = row
  // During an import the long press does nothing, yet it still counts as one, so the click that
  // ends it is swallowed as well.
  const longPress = useLongPress(() => locked || onLongPress(row), SCAN_LONG_PRESS_MS)
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is its control
    <label className="row scan-row" {...longPress}>
      <Checkbox
        aria-label={selected ? '取消选择' : '选择'}
        aria-description={file.name}
        checked={selected}
        disabled={locked || !isSelectable(row)}
        onChange={() => onToggle(row)}
      />
      <span className="row-main">
        <span className="row-title">
          <span className="one-line">{file.name}</span>
          {row.duplicate && <ScanBadge text="疑似重复" {...AMBER} />}
        </span>
        <span className="row-sub scan-path">
          <span className="one-line">{file.relativePath}</span>
          {` · ${formatFileSize(file.size)}`}
        </span>
        {state === 'failed' && <span className="scan-failure t-small">{row.failure}</span>}
      </span>
      <span className="scan-badges">
        <ScanStatusBadge row={row} />
        <ScanFormatBadge format={bookFormatFromFileName(file.name)} />
      </span>
    </label>
  )
})

function ScanStatusBadge({ row: { state, status } }: { row: ScanRow }) {
  // A running or failed import hides the status: a file with status "new" and state "failed" gets
  // the failed badge, and in other states the one for "new".
  const shown = state === 'importing' || state === 'failed' ? state : status
  return <ScanBadge {...BADGES[shown]} stretch />
}

/** Handlers to spread on an element. The click that ends a long press is swallowed. */
function useLongPress(onLongPress: () => void, delayMs: number) {
  // One object for the life of the row, changed in place. The timer and the flag must outlast
  // renders that fall between touch and click, and changing them needs no render.
  const press = useRef({ timer: 0, fired: false }).current
  const cancel = () => clearTimeout(press.timer)
  // A row can vanish while it is pressed; its timer must not fire afterwards.
  useEffect(() => () => clearTimeout(press.timer), [press])
  return {
    onTouchStart() {
      cancel()
      // Not each long press is followed by a click. A flag left over from one would swallow the
      // next tap.
      press.fired = false
      press.timer = window.setTimeout(() => {
        press.fired = true
        onLongPress()
      }, delayMs)
    },
    onTouchMove: cancel,
    onTouchEnd: cancel,
    onTouchCancel: cancel,
    // Runs in the capture phase, before the handlers of the elements inside. Preventing the
    // default keeps the label from passing the click to its checkbox, which would change the
    // selection.
    onClickCapture(event: React.MouseEvent) {
      if (!press.fired) return
      press.fired = false
      event.preventDefault()
      event.stopPropagation()
    },
  }
}
