import Dexie, {
  type DBCore,
  type DBCoreAddRequest,
  type DBCorePutRequest,
  type DBCoreTable,
  type Middleware,
} from 'dexie'
import { bookDataToArrayBuffer } from './storedBytes'

type WriteRequest = DBCoreAddRequest | DBCorePutRequest

/**
 * Stores files as array buffers where the browser refuses blobs, as WebKit does in private windows.
 * Elsewhere they stay blobs, which needn't be in memory to be written or read.
 */
export const fileStorage: Middleware<DBCore> = {
  stack: 'dbcore',
  name: 'file storage',
  create(core) {
    let refusesBlobs = false

    async function writeFiles(table: DBCoreTable, request: WriteRequest) {
      if (!refusesBlobs) {
        const response = await table.mutate(request)
        if (response.failures[0]?.name !== 'UnknownError') return response
        refusesBlobs = true
      }
      return table.mutate({ ...request, values: await Dexie.waitFor(withoutBlobs(request.values)) })
    }

    return {
      table(name) {
        const table = core.table(name)
        return {
          ...table,
          mutate: (request) =>
            'values' in request && request.values.some(holdsBlob)
              ? writeFiles(table, request)
              : table.mutate(request),
        }
      },
    }
  },
}

function holdsBlob(record: { data?: unknown }): boolean {
  return record.data instanceof Blob
}

function withoutBlobs(records: WriteRequest['values']): Promise<unknown[]> {
  return Promise.all(
    records.map(async (record) =>
      holdsBlob(record) ? { ...record, data: await bookDataToArrayBuffer(record.data) } : record,
    ),
  )
}
