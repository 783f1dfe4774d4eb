import { Hono } from 'hono'
import { HTTPException } from 'hono/http-exception'
import { DUMMY_FEATURE_TOKEN, DUMMY_SPEECH_TOKEN } from '../src/utils/network/appTokens'
import { accountRoutes } from './accountRoutes'
import { AccountStore, type AccountStoreOptions } from './accounts'
import { aiRoutes } from './ai/aiRoutes'
import { type ModelSettings, modelFromEnvironment } from './ai/model'
import { startScriptedModel } from './ai/scriptedModel'
import { bookstoreRoutes } from './bookstore/bookstoreRoutes'
import { createStockLoader } from './bookstore/loadStock'
import type { Stock } from './bookstore/stock'
import { deliberateFaults } from './faults'
import { journalRoutes } from './journal/journalRoutes'
import { requestLimits } from './limits'
import { ocrRoutes } from './ocr/ocrRoutes'
import { sharedBookRoutes } from './sharedBooks/sharedBookRoutes'
import { SharedBookStore } from './sharedBooks/sharedBookStore'
import { siteFiles } from './siteFiles'
import { speechRoutes } from './speech'
import { TEST_ACCOUNTS } from './testAccounts'

interface ServerOptions {
  /** The token that speech requests must carry; the development dummy when none is set. */
  speechAppToken?: string
  /** The same for requests to the AI services. */
  featureAppToken?: string
  accountFile?: string
  sharedBooksFile?: string
  /** What the bookstore offers; Vantrel's own books when not given. */
  loadStock?: () => Promise<Stock>
  /** Seeds two accounts, hands out the sent codes, scripts the model and lets requests fail on purpose. Never for people. */
  forTests?: boolean
  now?: AccountStoreOptions['now']
}

/** Answers what the app asks of the maker's server; unknown paths get a 404 in JSON. */
export function createServer(options: ServerOptions): Hono {
  const app = new Hono()
  const sent = new Map<string, string>()
  const store = new AccountStore({
    file: options.accountFile,
    now: options.now,
    deliver(recipient, purpose, code) {
      if (options.forTests) sent.set(recipient, code)
      else console.log(`验证码 ${code}  →  ${recipient} (${purpose})`)
    },
  })

  const sharedBooks = new SharedBookStore({
    accounts: store,
    file: options.sharedBooksFile,
    now: options.now,
  })

  app.use(requestLimits)
  if (options.forTests) {
    const { routes, spoil } = deliberateFaults()
    for (const account of TEST_ACCOUNTS) store.create(account)
    routes.get('/codes/:recipient', (c) => c.json({ code: sent.get(c.req.param('recipient')) }))
    app.route('/__test', routes)
    app.use(spoil)
  }

  const aiAccess = { appToken: options.featureAppToken ?? DUMMY_FEATURE_TOKEN, accounts: store }
  let scriptedModel: Promise<ModelSettings> | undefined
  const findModel = async () => {
    if (!options.forTests) return modelFromEnvironment()
    scriptedModel ??= startScriptedModel()
    return scriptedModel
  }

  app.route('/api/v1/auth', accountRoutes(store))
  app.route('/api/v1/journal', journalRoutes())
  app.route('/v1/ai/ocr', ocrRoutes(aiAccess))
  app.route('/api/v1/shared-books', sharedBookRoutes(sharedBooks, store))
  app.route('/bookstore', bookstoreRoutes(options.loadStock ?? createStockLoader()))
  app.route('/v1/ai', aiRoutes(aiAccess, findModel))
  app.route('/v1/tts', speechRoutes(options.speechAppToken ?? DUMMY_SPEECH_TOKEN))
  app.route('/', siteFiles())
  app.notFound((c) => c.json({ error: 'not_found', message: '没有这个地址' }, 404))
  app.onError((error, c) => {
    if (error instanceof HTTPException) return error.getResponse()
    console.error('[server]', error)
    return c.json({ error: 'internal', message: '服务暂时不可用，请稍后再试' }, 500)
  })
  return app
}
