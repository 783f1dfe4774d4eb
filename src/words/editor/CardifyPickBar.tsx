import type { Ref } from 'react'
import { Chip } from '../../ui/controls/Chip'
import { PosBadge } from '../../ui/PosBadge'
import type { BasketItem } from './senseChoice'
import './pickBar.css'

interface CardifyPickBarProps {
  items: BasketItem[]
  /** No longer chosen, and fading out. */
  leaving: BasketItem[]
  /** Their chips keep their place but are not drawn yet. */
  flyingKeys: readonly string[]
  stripRef: Ref<HTMLDivElement>
  onLocate: (key: string) => void
}

/** The chosen senses as chips; a tap on one finds it in the list. */
export function CardifyPickBar({
  items,
  leaving,
  flyingKeys,
  stripRef,
  onLocate,
}: CardifyPickBarProps) {
  const fading = leaving.filter(({ key }) => !items.some((item) => item.key === key))
  const chips = [...items, ...fading]
  return (
    <div className="pick-bar" hidden={chips.length === 0}>
      <span className="t-small muted num">已选 {items.length}</span>
      <div ref={stripRef}>
        {chips.map(({ key, pos, text }, at) => (
          <Chip
            key={key}
            className="pick-chip"
            aria-label={`已选：${text}（点击定位）`}
            data-pick-chip={key}
            data-awaited={flyingKeys.includes(key) ? '' : undefined}
            data-leaving={at >= items.length ? '' : undefined}
            onClick={() => onLocate(key)}
          >
            <PosBadge pos={pos} />
            <span className="one-line">{text}</span>
          </Chip>
        ))}
      </div>
    </div>
  )
}
