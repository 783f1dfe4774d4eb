/*
 * Draws a sense as a row that toggles its choice, and lets a chosen one unfold fields for its
 * examples. The parent owns the choice and passes it as `chosen`; the row itself remembers just
 * whether it is unfolded. Edits go out through `onEdit` and come back in `chosen`, from which the
 * fields take their values. `locatePickedSense` works from outside and finds a row by its
 * `data-def-key`.
 */
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '../../ui/controls/Button'
import { TextArea } from '../../ui/controls/TextArea'
import { Icon } from '../../ui/icons/Icon'
import { PosBadge } from '../../ui/PosBadge'
import { scrollBehavior } from '../../utils/mediaPreferences'
import type { BasketItem, SenseExamples } from './senseChoice'
import './senseRow.css'

interface SenseRowProps {
  /**
   * Gives the row its key, text and badges; the example fields read `chosen` instead.
   */
  sense: BasketItem
  /** The sense as it lies in the basket, with its examples. */
  chosen?: BasketItem
  isCardified?: boolean
  /** Gets the element from which the sense's chip can fly. */
  onToggle: (textElement: HTMLElement) => void
  /**
   * Gets just the field that was edited, either `exampleEn` or `exampleZh`.
   */
  onEdit: (examples: SenseExamples) => void
  /** Offered for the user's own senses only. */
  onDelete: () => void
}

const SCROLL_TO_EXAMPLES_DELAY_MS = 210

/** One sense to choose; a chosen one can be given an example. */
export function SenseRow({
  sense,
  chosen,
  isCardified,
  onToggle,
  onEdit,
  onDelete,
}: SenseRowProps) {
  const [expanded, setExpanded] = useState(false)
  // Without this reset, a sense that is dropped while unfolded would unfold by itself when chosen
  // again. The condition is false on the repeated render, so it runs once.
  if (expanded && !chosen) setExpanded(false)
  const textRef = useRef<HTMLSpanElement>(null)
  return (
    <div className="sense-row" data-def-key={sense.key}>
      <div className="sense-row-line" data-tinted={chosen && !expanded ? '' : undefined}>
        <button
          type="button"
          className="row-hit"
          aria-pressed={chosen !== undefined}
          onClick={() => onToggle(textRef.current!)}
        >
          <PosBadge pos={sense.pos} />
          <span ref={textRef}>{sense.text}</span>
          {sense.custom && <span className="badge">自定义</span>}
          {!sense.custom && isCardified && <span className="badge badge-ok">已制卡</span>}
        </button>
        {sense.custom && (
          <IconButton icon="trash" size={16} label="删除该释义" onClick={onDelete} />
        )}
        {chosen && (
          <IconButton
            icon={expanded ? 'chevron-up' : 'chevron-down'}
            size={16}
            label={expanded ? '收起例句编辑' : '展开例句编辑'}
            aria-expanded={expanded}
            onClick={() => setExpanded(!expanded)}
          />
        )}
        {chosen && <Icon name="check" size={20} />}
      </div>
      {chosen && expanded && <ExampleEditor sense={chosen} onEdit={onEdit} />}
    </div>
  )
}

/** Scrolls to a sense and lets its outline pulse. */
export function locatePickedSense(list: HTMLElement | null, key: string): void {
  // The quotes in the selector are needed for the colon in keys such as "dict:0". A key must not
  // contain a quotation mark itself.
  const row = list?.querySelector(`[data-def-key="${key}"]`)
  row?.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
  // The first child is the line without the example fields. Four evenly spaced colours over 1000
  // ms fade the outline in for a third, hold it for a third and fade it out. Only the colour is
  // animated, so the outline's style and width have to come from the style sheet.
  row?.firstElementChild?.animate(
    { outlineColor: ['transparent', 'var(--primary)', 'var(--primary)', 'transparent'] },
    1000,
  )
}

function ExampleEditor({ sense, onEdit }: Pick<SenseRowProps, 'sense' | 'onEdit'>) {
  const ref = useRef<HTMLDivElement>(null)
  // The editor is mounted anew at each unfolding, so this runs once each time. Folding the row
  // within the 210 ms clears the timer.
  useEffect(() => {
    const reveal = () =>
      ref.current?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() })
    const timer = setTimeout(reveal, SCROLL_TO_EXAMPLES_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <div ref={ref} className="sense-row-examples" data-edit-key={sense.key}>
      <TextArea
        rows={1}
        lang="en"
        label="英文例句"
        placeholder="英文例句（可选）"
        value={sense.exampleEn}
        onChange={({ target }) => onEdit({ exampleEn: target.value })}
      />
      <TextArea
        rows={1}
        label="例句翻译"
        placeholder="例句翻译（可选）"
        value={sense.exampleZh}
        onChange={({ target }) => onEdit({ exampleZh: target.value })}
      />
    </div>
  )
}
