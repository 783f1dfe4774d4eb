import { BusyBar } from '../../ui/controls/Progress'
import { useDelayedSpinner } from '../../ui/delayedIndicator'

/** Tells that the next page is coming, when its code takes a while. */
export function AwaitedPageBar({ isAwaited = true }: { isAwaited?: boolean }) {
  const shown = useDelayedSpinner(isAwaited, { delayMs: 300, minVisibleMs: 0, alwaysDelay: true })
  if (!shown) return null
  return (
    <div className="awaited-page-bar">
      <BusyBar label="页面正在载入" />
    </div>
  )
}
