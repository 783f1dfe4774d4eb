import '../shared/standIns'
import { listenForKeys } from '../controller/keys'
import { startController } from '../controller/start'
import { listenForWheel } from '../controller/wheel'
import { renewGlossesOnResize } from '../marks/glosses'
import { AWAITING_BOOK, MSG, type ReaderLocation } from '../protocol'
import { page } from '../view/pageGlobals'
import { postToApp } from './app'
import { answerCommands } from './commands'
import { followReading } from './textReports'

/** The script of the reader page. The book goes on opening after the page has said that it is ready. */
Object.assign(window, { __readerMSG: MSG })
installBridge()
answerCommands()
listenForKeys(document)
listenForWheel(document)
renewGlossesOnResize()
if (location.hash === AWAITING_BOOK) {
  window.addEventListener('hashchange', open, { once: true })
  Object.assign(window, { __readerAwaitsBook: true })
} else open()

function open(): void {
  startController()
  postToApp('readerReady')
}

/** Gives the page controller its way to the app. */
function installBridge(): void {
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
