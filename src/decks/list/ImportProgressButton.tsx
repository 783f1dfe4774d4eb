/*
 * Follows the shared import task and draws it as a spinner, a ring or a final icon. The id of the
 * last task seen running decides what is visible, so the result stays for a second before the task
 * is dismissed.
 */
import { useEffect, useState } from 'react'
import { BareButton } from '../../ui/controls/Button'
import { ProgressRing, Spinner } from '../../ui/controls/Progress'
import { Icon } from '../../ui/icons/Icon'
import {
  type ApkgImportTask,
  apkgImportManager,
  isImportRunning,
  useImportTask,
} from '../pack/importManager'

const LINGER_MS = 1000

/** Shows a running card-pack import and cancels it on a tap. A task that ended unseen is left alone. */
export function ImportProgressButton() {
  const task = useImportTask()
  const running = isImportRunning(task)
  const [shownId, setShownId] = useState<number>()
  // Setting state during render makes React render again at once. The id comparison ends that
  // after one extra pass.
  if (task && running && task.id !== shownId) setShownId(task.id)
  const isShown = task !== null && task.id === shownId

  useEffect(() => {
    if (!isShown || running) return
    const timer = setTimeout(apkgImportManager.dismiss, LINGER_MS)
    return () => clearTimeout(timer)
  }, [isShown, running])

  if (!isShown) return null
  return (
    <BareButton
      className="icon-btn"
      title="取消导入"
      aria-label="取消导入"
      disabled={!running}
      onClick={apkgImportManager.cancel}
    >
      {running ? (
        <RunningMark {...task.progress} />
      ) : (
        <Icon name={task.progress.stage === 'done' ? 'check' : 'close'} size={20} />
      )}
    </BareButton>
  )
}

function RunningMark({ current, total, message }: ApkgImportTask['progress']) {
  // A total of 0 means no ratio can be formed, as 0 / 0 would give NaN.
  if (total === 0) return <Spinner label={message} />
  return <ProgressRing value={current / total} size={26} stroke={2.5} label={message} />
}
