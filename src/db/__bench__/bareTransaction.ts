import { db } from '../database'

/** What the platform needs for the same reads and writes, without any layer above it. */
export function bareTransaction(
  mode: IDBTransactionMode,
  names: string[],
  work: (stores: IDBObjectStore[]) => unknown,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const transaction = db.backendDB().transaction(names, mode)
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
    work(names.map((name) => transaction.objectStore(name)))
  })
}
