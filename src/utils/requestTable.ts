/** The requests that wait for a worker's reply, by the id that the reply echoes. */
interface RequestTable<Reply> {
  /** Hands `send` a new id and resolves with the reply to it. */
  request: (send: (id: number) => void) => Promise<Reply>
  /** A reply that nobody waits for is dropped. */
  resolve: (id: number, reply: Reply) => void
  reject: (id: number, error: Error) => void
  /** Ends every wait, for a worker that has crashed or was terminated. */
  rejectAll: (error: Error) => void
}

interface Waiter<Reply> {
  resolve: (reply: Reply) => void
  reject: (error: Error) => void
}

export function createRequestTable<Reply>(): RequestTable<Reply> {
  const waiters = new Map<number, Waiter<Reply>>()
  let lastId = 0
  const take = (id: number) => {
    const waiter = waiters.get(id)
    waiters.delete(id)
    return waiter
  }
  return {
    request: (send) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        waiters.set(id, { resolve, reject })
        try {
          send(id)
        } catch (error) {
          take(id)
          throw error
        }
      }),
    resolve: (id, reply) => take(id)?.resolve(reply),
    reject: (id, error) => take(id)?.reject(error),
    rejectAll(error) {
      for (const id of [...waiters.keys()]) take(id)?.reject(error)
    },
  }
}
