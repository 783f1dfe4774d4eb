import type { Events, ExtraEvents } from '../protocol'
import { page as globals } from '../view/pageGlobals'

type AllEvents = Events & ExtraEvents

/** Everything the page controller reports goes through here; the data must be plain. */
export function sendToHost<Name extends keyof AllEvents>(
  name: Name,
  ...[data]: undefined extends AllEvents[Name] ? [] : [data: AllEvents[Name]]
): void {
  globals.hostBridge?.callHandler(name, data)
}
