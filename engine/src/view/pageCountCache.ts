import type { PageEstimate } from './pageNumbers'
import type { PageLayout } from './reading'

const DATABASE = 'NuvikPageCache'
const STORE = 'pageCache'
const RECORD_VERSION = 4
const OPEN_TIMEOUT_MS = 2000

/** Page counts of one book at one type size, kept between openings. */
interface PageCountRecord extends PageCountBasis {
  /** The book's name in this cache, "_" and the type size in pixels. */
  id: string
  version: number
  totalPages: number
  /** Page counts of the displayed sections, by section index. */
  sectionPageMap: Record<string, number>
  timestamp: number
}

/** What the counts rest on; older records lack it. */
interface PageCountBasis {
  layout?: PageLayout
  /** Saves the next opening the counting of the book's pictures. */
  estimate?: PageEstimate
}

/** Fails when the storage does not answer in time: a book must not wait for a mere cache. */
export function openPageCountCache(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1)
    const timer = setTimeout(() => {
      request.onsuccess = () => request.result.close()
      reject(new Error('The page-count database does not answer'))
    }, OPEN_TIMEOUT_MS)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE, { keyPath: 'id' })
    request.onsuccess = () => {
      clearTimeout(timer)
      resolve(request.result)
    }
    request.onerror = () => {
      clearTimeout(timer)
      reject(request.error)
    }
  })
}

/** Nothing when there is no record, or only one written by an older rule. */
export async function readPageCounts(
  database: IDBDatabase,
  id: string,
): Promise<PageCountRecord | undefined> {
  const record: PageCountRecord | undefined = await answer(
    database.transaction(STORE).objectStore(STORE).get(id),
  )
  return record && record.version >= RECORD_VERSION ? record : undefined
}

export async function savePageCounts(
  database: IDBDatabase,
  id: string,
  totalPages: number,
  visited: Map<number, number>,
  basis?: PageCountBasis,
): Promise<void> {
  const record: PageCountRecord = {
    ...basis,
    id,
    version: RECORD_VERSION,
    totalPages,
    sectionPageMap: Object.fromEntries(visited),
    timestamp: Date.now(),
  }
  const transaction = database.transaction(STORE, 'readwrite')
  transaction.objectStore(STORE).put(record)
  await completed(transaction)
}

/** Forgets a book at every type size. */
export async function clearPageCounts(database: IDBDatabase, key: string): Promise<void> {
  const transaction = database.transaction(STORE, 'readwrite')
  const prefix = `${key}_`
  transaction.objectStore(STORE).delete(IDBKeyRange.bound(prefix, `${prefix}\uffff`))
  await completed(transaction)
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
}
