import { useLiveQuery } from 'dexie-react-hooks'

/**
 * Reads the database and reads again whenever what the query saw changes, or a dependency does.
 * Gives `initial` until the first result; a failing query reaches the nearest error boundary.
 */
export function useLiveStoreQuery<Result, Initial>(
  query: () => Promise<Result>,
  dependencies: unknown[],
  initial: Initial,
): Result | Initial {
  return useLiveQuery(query, dependencies, initial)
}
