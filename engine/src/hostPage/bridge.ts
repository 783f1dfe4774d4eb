import type { ReaderLocation } from '../protocol'
import { page } from '../view/pageGlobals'
import { postToApp } from './app'
import { followReading } from './textReports'

/** Gives the page controller its way to the app. */
export function installBridge(): void {
  page.hostBridge = { callHandler }
}

function callHandler(name: string, data?: unknown): void {
  if (name === 'onRelocated' && data) followReading(data as ReaderLocation)
  postToApp(name, name === 'onSelectionEnd' ? withoutRange(data) : data)
}

/** A live range cannot be copied into a message, which would be lost with it. */
function withoutRange(data: unknown): unknown {
  if (typeof data !== 'object' || data === null) return data
  const { range: _range, ...selection } = data as { range?: Range }
  return selection
}
