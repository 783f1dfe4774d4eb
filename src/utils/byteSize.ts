type ByteUnit = 'B' | 'KB' | 'MB' | 'GB'

export interface ByteSizeOptions {
  /** Smaller sizes are written in this unit too. */
  smallest?: ByteUnit
  /** Larger sizes are written in this unit too. */
  largest?: ByteUnit
  /** Kilobytes without a decimal, and at least one. */
  wholeKilobytes?: boolean
  /** What stands between number and unit. */
  gap?: string
}

const UNITS: readonly ByteUnit[] = ['B', 'KB', 'MB', 'GB']
const DECIMALS = { B: 0, KB: 1, MB: 1, GB: 2 }

/** "512 B", "1.5 KB", "12.3 MB", "1.25 GB"; a unit is 1024 of the one before. */
export function formatByteSize(bytes: number, options: ByteSizeOptions = {}): string {
  const { smallest = 'B', largest = 'GB', wholeKilobytes = false, gap = ' ' } = options
  let power = UNITS.indexOf(smallest)
  while (power < UNITS.indexOf(largest) && bytes >= 1024 ** (power + 1)) power++
  const unit = UNITS[power]!
  const size = bytes / 1024 ** power
  const figure =
    wholeKilobytes && unit === 'KB' ? Math.max(1, Math.round(size)) : size.toFixed(DECIMALS[unit])
  return `${figure}${gap}${unit}`
}

/** "12.3 MB", or nothing for an unknown size. */
export function formatMegabytes(bytes = 0): string {
  const isKnown = Number.isFinite(bytes) && bytes > 0
  return isKnown ? formatByteSize(bytes, { smallest: 'MB', largest: 'MB' }) : ''
}
