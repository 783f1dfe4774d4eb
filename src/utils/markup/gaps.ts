/** A gap of a card pack's text, written as {{c1::answer}} or {{c1::answer::hint}}. */
interface Gap {
  /** The card that asks for it, counted from 1. */
  number: number
  answer: string
  hint?: string
}

const GAP_EDGE = /\{\{c(\d+)::|\}\}/g

/** Puts in the place of each gap what `draw` makes of it, inner gaps first. */
export function replaceGaps(html: string, draw: (gap: Gap) => string): string {
  if (!html.includes('{{c')) return html
  const open: { start: string; number: number; before: string }[] = []
  let text = ''
  let position = 0
  for (const { 0: edge, 1: number, index } of html.matchAll(GAP_EDGE)) {
    text += html.slice(position, index)
    position = index + edge.length
    if (number) {
      open.push({ start: edge, number: Number(number), before: text })
      text = ''
    } else if (open.length > 0) {
      const gap = open.pop()!
      const [answer = '', hint] = text.split('::')
      text = gap.before + draw({ number: gap.number, answer, hint })
    } else {
      text += edge
    }
  }
  return open.map(({ before, start }) => before + start).join('') + text + html.slice(position)
}

/** The text with its answers, as it reads without gaps. */
export function fillGaps(html: string): string {
  return replaceGaps(html, ({ answer }) => answer)
}
