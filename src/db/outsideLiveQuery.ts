/**
 * Runs work that a live query has asked for outside of it: the query would copy and watch every row
 * that the work reads, and refuse its writes.
 */
export function outsideLiveQuery<Value>(work: () => Promise<Value>): Promise<Value> {
  return new Promise((resolve) => setTimeout(() => resolve(work())))
}
