import { listenForKeys } from '../controller/keys'
import { startController } from '../controller/start'
import { listenForWheel } from '../controller/wheel'
import { MSG } from '../protocol'
import { postToApp } from './app'
import { installBridge } from './bridge'
import { answerCommands } from './commands'

/** The script of the reader page. The book goes on opening after the page has said that it is ready. */
Object.assign(window, { __readerMSG: MSG })
installBridge()
answerCommands()
listenForKeys(document)
listenForWheel(document)
startController()
postToApp('readerReady')
