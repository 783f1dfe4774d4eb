const SECONDS_PER = new Map([
  ['h', 3600],
  ['min', 60],
  ['ms', 0.001],
])

/** Reads a time as media overlays write it ("1:30", "12.5s", "2h") in seconds. */
export function parseClock(text: string | null | undefined): number | undefined {
  const parts = (text ?? '').split(':').map((part) => Number.parseFloat(part))
  const unit = /[a-z]+\s*$/i.exec(text ?? '')?.[0].trim() ?? ''
  const seconds =
    parts.length === 2 || parts.length === 3
      ? parts.reduce((total, part) => total * 60 + part)
      : parts[0]! * (SECONDS_PER.get(unit) ?? 1)
  return Number.isNaN(seconds) ? undefined : seconds
}
