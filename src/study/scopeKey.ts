/** One key for the same root decks, in whatever order they are given. */
export function scopeKeyOf(rootIds: number | readonly number[]): string {
  const ids = [rootIds].flat().filter(Number.isFinite)
  return [...new Set(ids)].sort((a, b) => a - b).join()
}

export function rootIdsOf(scopeKey: string): number[] {
  return scopeKey ? scopeKey.split(',').map(Number) : []
}
