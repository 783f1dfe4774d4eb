/*
 * Starts the server: takes its settings from the environment and the command line, joins the built
 * site with the API, and listens. A request meets the site's files first and reaches the API
 * routes only when no file answers it. A failure to create the API or to open the port ends the
 * process with code 1.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import { createServer } from './app'
import { createStockLoader } from './bookstore/loadStock'
import { builtSite } from './site'

const port = Number(process.env.PORT ?? 4173)
const forTests = process.argv.includes('--for-tests')
const dataFolder = process.env.VANTREL_DATA_DIR ?? join(homedir(), '.vantrel')

const loadStock = createStockLoader({ booksFolder: process.env.VANTREL_BOOKS_DIR })

const site = builtSite('./dist')
site.route('/', createServerOrExit())

const server = serve({ fetch: site.fetch, port, hostname: process.env.HOST ?? '127.0.0.1' }, () => {
  console.log(`\n  Vantrel  http://localhost:${port}\n\n  Ctrl+C stops it.`)
  // New books take seconds to analyse, which should not fall on the first visitor.
  loadStock().catch((error) => console.error('[bookstore]', error))
})
server.on('error', (error: NodeJS.ErrnoException) => {
  // `exitWith` never returns, so what follows runs only for a port in use.
  if (error.code !== 'EADDRINUSE') exitWith(error)
  console.error(
    `\nPort ${port} is in use: stop the program that has it, or choose another with PORT=${port + 1} npm start.`,
  )
  process.exit(1)
})

function createServerOrExit() {
  try {
    // Under `--for-tests` no file paths are passed, so a test run leaves the accounts and books in
    // the data folder alone.
    return createServer({
      speechAppToken: process.env.VANTREL_SPEECH_APP_TOKEN,
      featureAppToken: process.env.VANTREL_FEATURE_APP_TOKEN,
      accountFile: forTests ? undefined : join(dataFolder, 'accounts.json'),
      sharedBooksFile: forTests ? undefined : join(dataFolder, 'shared-books.json'),
      loadStock,
      forTests,
    })
  } catch (error) {
    exitWith(error as Error)
  }
}

function exitWith({ message }: Error): never {
  console.error(`\nThe server could not start: ${message}`)
  process.exit(1)
}
