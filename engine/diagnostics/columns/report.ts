/** Text and coloured verdicts, in a row. */
export type ReportLine = (string | HTMLElement)[]

export function showReport(lines: ReportLine[]): void {
  document.getElementById('report')!.replaceChildren(...lines.flatMap((line) => [...line, '\n']))
}

export function marked(kind: 'pass' | 'fail' | 'hint', text: string): HTMLElement {
  return Object.assign(document.createElement('span'), { className: kind, textContent: text })
}

export function verdict(passes: boolean, passText: string, failText: string): HTMLElement {
  return passes ? marked('pass', passText) : marked('fail', failText)
}

export function round(value: number, decimals: number): number {
  // Adding 0 turns -0 into 0.
  return Number(value.toFixed(decimals)) + 0
}

/** The value of largest magnitude with its sign; the first of equals, and 0 of none. */
export function largest(values: number[]): number {
  return values.reduce((max, value) => (Math.abs(value) > Math.abs(max) ? value : max), 0)
}

export function showLineFeeds(text: string): string {
  return text.replaceAll('\n', '⏎')
}
