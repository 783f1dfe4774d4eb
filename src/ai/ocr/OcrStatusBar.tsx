/*
 * Condenses the list of import tasks into a single button that leads to their details. Active
 * tasks take precedence, so failures are mentioned once nothing is active; with neither, it
 * renders nothing.
 */
import { Spinner } from '../../ui/controls/Progress'
import { Icon } from '../../ui/icons/Icon'
import { isOcrTaskActive, type OcrTask, SIGN_IN_TO_GO_ON, waitsForSignIn } from './ocrState'
import './ocrViews.css'

/** One line about the imports that are under way, else about those that failed. */
export function OcrStatusBar({ tasks, onClick }: { tasks: OcrTask[]; onClick: () => void }) {
  const active = tasks.filter(isOcrTaskActive)
  const failed = tasks.filter(({ status }) => status === 'failed')
  if (active.length === 0 && failed.length === 0) return null
  // every() is true for an empty list, so a bar with nothing but failures is not busy and gets the
  // warning icon, as does one whose active tasks all wait for sign-in.
  const isBusy = !active.every(waitsForSignIn)
  return (
    <button
      type="button"
      className="ocr-bar num"
      data-busy={isBusy || undefined}
      aria-label="查看后台导入任务"
      onClick={onClick}
    >
      {isBusy ? <Spinner /> : <Icon name="warning" size={16} />}
      <span className="one-line">
        {active.length > 0
          ? `${active.length} 项后台导入中 · ${describeActive(active)}`
          : `${failed.length} 项导入失败`}
      </span>
      <b>查看</b>
    </button>
  )
}

/**
 * The first match wins: with one task recognizing for 12 seconds and another confirming, the line
 * reads 识别中 12 秒. The sign-in text needs all tasks to be waiting for it.
 */
function describeActive(tasks: OcrTask[]): string {
  if (tasks.every(waitsForSignIn)) return SIGN_IN_TO_GO_ON
  const running = tasks.find(({ status }) => status === 'recognizing')
  if (running) return `识别中 ${running.elapsedSeconds} 秒`
  const isAsking = tasks.some(
    ({ status }) => status === 'confirming' || status === 'rename-pending',
  )
  return isAsking ? '1 项待确认' : '排队中'
}
