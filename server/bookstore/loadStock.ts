/*
 * Has a child process build the stock and keeps the promise of it, so requests that arrive during
 * the build share one child.
 */
import { fork } from 'node:child_process'
import { join, resolve } from 'node:path'
import type { Stock, StockOptions } from './stock'

const ROOT = join(import.meta.dirname, '..', '..')

/** Returns a function that resolves to the stock; it is built once, and again after a failure. */
export function createStockLoader({
  cacheFolder = join(ROOT, '.cache', 'bookstore'),
  booksFolder,
}: Partial<StockOptions> = {}): () => Promise<Stock> {
  // Resolved here because the child runs in ROOT, where a relative path could mean another folder.
  const options = { cacheFolder, booksFolder: booksFolder && resolve(booksFolder) }
  let stock: Promise<Stock> | undefined
  return () => {
    stock ??= runBuilder(options).catch((error) => {
      stock = undefined
      throw error
    })
    return stock
  }
}

/**
 * Only the first outcome counts: the close after a message changes nothing, while a close without
 * one is a failure, even with code 0.
 */
function runBuilder(options: StockOptions): Promise<Stock> {
  return new Promise((succeed, fail) => {
    fork(join(import.meta.dirname, 'buildStock.ts'), [JSON.stringify(options)], {
      cwd: ROOT,
      execArgv: ['--import', 'tsx'],
    })
      .once('message', (stock) => succeed(stock as Stock))
      .once('error', fail)
      .once('close', (code) => fail(new Error(`The bookstore's builder ended with code ${code}`)))
  })
}
