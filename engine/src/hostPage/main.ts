import { MSG } from '../protocol'
import { postToApp } from './app'
import { installBridge } from './bridge'

/** The script of the reader page. The book goes on opening after the page has said that it is ready. */
Object.assign(window, { __readerMSG: MSG })
installBridge()
try {
  const [{ answerCommands }] = await Promise.all([import('./commands'), import('../book')])
  answerCommands()
  postToApp('readerReady')
} catch (error) {
  console.error(error)
  postToApp('onError', { message: error instanceof Error ? error.message : undefined })
}
