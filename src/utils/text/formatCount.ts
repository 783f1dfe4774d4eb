/** Such as "8,112", whatever the browser's language is. */
export function formatCount(count: number): string {
  return Math.max(0, count).toLocaleString('en-US')
}
