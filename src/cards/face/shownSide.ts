import type { Card } from '../../db/schema'
import { replaceGaps } from '../../utils/markup/gaps'

/** One side of a card as it is shown: its own gap is closed on the front and stands out on the back. */
export function shownSide(
  card: Pick<Card, 'front' | 'back' | 'guid'>,
  side: 'front' | 'back',
): string {
  const { [side]: html, guid } = card
  if (guid === undefined) return html
  const ownNumber = 1 + Number(/#(\d+)$/.exec(guid)?.[1] ?? 0)
  return replaceGaps(html, ({ number, answer, hint }) => {
    if (number !== ownNumber) return answer
    return `<span class="cloze">${side === 'back' ? answer : `[${hint || '…'}]`}</span>`
  })
}
