import { numberOrZero } from '../json'

/** Such as "8,112", whatever the browser's language is. A number that a stored record lacks is 0. */
export function formatCount(count: number): string {
  return Math.max(0, numberOrZero(count)).toLocaleString('en-US')
}

/** How far a long task is, such as "1,200/4,740". */
export function formatProgress(done: number, total: number): string {
  return `${formatCount(done)}/${formatCount(total)}`
}

/** A change, such as "+1,204" or "-3". */
export function formatSigned(change: number): string {
  return (change > 0 ? '+' : '') + numberOrZero(change).toLocaleString('en-US')
}
