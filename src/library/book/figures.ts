/** Such as "8,112". */
export function formatCount(count: number): string {
  return Math.max(0, count).toLocaleString('en-US')
}

/** A share from 0 to 1, such as "12.3%". */
export function formatPercent1(share: number): string {
  return `${(Number.isFinite(share) ? share * 100 : 0).toFixed(1)}%`
}
