/** A live query would copy every row that the work reads, watch it, and refuse its writes. */
export function outsideLiveQuery<Value>(work: () => Promise<Value>): Promise<Value> {
  return new Promise((resolve) => setTimeout(() => resolve(work())))
}
