/** How many slips of the finger a search term of this length forgives. */
export function editTolerance(term: string): number {
  const length = [...term].length
  if (length >= 5) return 2
  return length >= 3 ? 1 : 0
}

/** 0 also for a candidate that goes on after the term; above the term's tolerance for no match. */
export function prefixAwareDistance(term: string, candidate: string): number {
  if (candidate.startsWith(term)) return 0
  return boundedDamerauLevenshtein(term, candidate, editTolerance(term))
}

/**
 * Letters added, left out, replaced or swapped with their neighbour between two texts. Stops
 * counting and returns `bound + 1` once the distance must exceed `bound`.
 */
function boundedDamerauLevenshtein(a: string, b: string, bound: number): number {
  if (a === b) return 0
  const from = [...a]
  const to = [...b]
  if (Math.abs(from.length - to.length) > bound) return bound + 1

  let twoBack: number[] = []
  let previous = Array.from({ length: to.length + 1 }, (_, i) => i)
  for (let i = 1; i <= from.length; i++) {
    const row = [i]
    for (let j = 1; j <= to.length; j++) {
      const replaced = previous[j - 1]! + (from[i - 1] === to[j - 1] ? 0 : 1)
      let least = Math.min(previous[j]! + 1, row[j - 1]! + 1, replaced)
      const isSwap = i > 1 && j > 1 && from[i - 1] === to[j - 2] && from[i - 2] === to[j - 1]
      if (isSwap) least = Math.min(least, twoBack[j - 2]! + 1)
      row.push(least)
    }
    if (Math.min(...row) > bound) return bound + 1
    twoBack = previous
    previous = row
  }
  return previous[to.length]!
}
