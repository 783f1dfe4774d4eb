/*
 * Draws the toolbar for a fresh selection or a tapped highlight and places it by measurement. The
 * bar is first rendered without a position so that its height can be read; `place` then works out
 * the top edge, the side and the holes for the selection handles, and a second render applies
 * them. The overlay appears only with that second render, and a click on it closes the bar, as
 * Escape does.
 */
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import type { HighlightColor, SelectionPosition } from '../../../engine/src/protocol'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { useEscapeKey } from '../../ui/overlays/useEscapeKey'
import { HIGHLIGHT_COLOR_HEX, HIGHLIGHT_COLOR_KEYS } from '../appearance/highlightColors'
import { HandleHoleOverlay } from '../panel/HandleHoleOverlay'
import { type Hole, selectionHandleHoles } from '../panel/handleHoles'
import './selectionActionBar.css'

interface SelectionActionBarProps {
  /** A fresh selection, or a tapped highlight. */
  mode: 'new' | 'existing'
  currentColor: HighlightColor
  pos: SelectionPosition
  iframeEl: HTMLIFrameElement
  lookupLabel?: '查词' | '翻译'
  /** Without it there is no lookup button. */
  onLookup?: () => void
  /** Without it a fresh selection has no colours either. */
  onHighlight?: () => void
  onDelete?: () => void
  onColorChange: (color: HighlightColor) => void
  onClose: () => void
}

interface Placement {
  top: number
  above: boolean
  holes: Hole[]
}

const GAP_PX = 6
const EDGE_PX = 8

/** The small bar beside a selection: look up, highlight or delete, and the highlight's colour. */
export function SelectionActionBar(props: SelectionActionBarProps) {
  const { mode, currentColor, pos, iframeEl, lookupLabel = '查词', onLookup } = props
  // A tapped highlight can be recoloured even without `onHighlight`; a fresh selection shows
  // colours only if it can be highlighted.
  const colors = mode === 'existing' || props.onHighlight ? HIGHLIGHT_COLOR_KEYS : []
  const bar = useRef<HTMLDivElement>(null)
  const [placement, setPlacement] = useState<Placement>()
  // A layout effect runs before the browser paints, so the bar is not seen without its position.
  // The ref is already set by then, because the bar is rendered unconditionally.
  useLayoutEffect(
    () => setPlacement(place(iframeEl, pos, bar.current!.offsetHeight)),
    [iframeEl, pos],
  )
  useEscapeKey(true, props.onClose)

  return (
    <>
      {placement && (
        <HandleHoleOverlay
          holes={placement.holes}
          onClick={props.onClose}
          letsMouseThrough={mode === 'new'}
        />
      )}
      <div
        ref={bar}
        className="selection-bar"
        role="toolbar"
        aria-label="选中文字"
        data-side={placement && (placement.above ? 'above' : 'below')}
        style={{ top: placement?.top, '--center': pos.columnCenter } as CSSProperties}
      >
        {onLookup && (
          <Action
            icon={lookupLabel === '翻译' ? 'globe' : 'search'}
            label={lookupLabel}
            onClick={onLookup}
          />
        )}
        {mode === 'existing' && <Action icon="trash" label="删除" onClick={props.onDelete} />}
        {props.onHighlight && <Action icon="pencil" label="划线" onClick={props.onHighlight} />}
        {colors.map((color) => (
          <button
            key={color}
            type="button"
            className="selection-bar-color"
            aria-label={`划线颜色 ${color}`}
            aria-pressed={color === currentColor}
            style={{ '--swatch': HIGHLIGHT_COLOR_HEX[color] } as CSSProperties}
            onClick={() => props.onColorChange(color)}
          >
            <span>{color === currentColor && <Icon name="check" size={16} />}</span>
          </button>
        ))}
      </div>
    </>
  )
}

/**
 * Each action brings its own divider after it, so leaving a button out leaves no stray line
 * behind.
 */
function Action({ icon, label, onClick }: { icon: IconName; label: string; onClick?: () => void }) {
  return (
    <>
      <button type="button" className="selection-bar-action" data-icon={icon} onClick={onClick}>
        <Icon name={icon} size={16} />
        {label}
      </button>
      <span className="selection-bar-divider" />
    </>
  )
}

/** Above the selection where there is room, else below it, but never outside the window. */
function place(frame: HTMLIFrameElement, pos: SelectionPosition, height: number): Placement {
  // `pos` holds fractions of the frame's height, which are scaled and shifted into window
  // coordinates. With a frame at 0 that is 800 high and a bar of 40, a selection starting at 0.1
  // gives 80 - 6 - 40 = 34, which is at least 8, so the bar goes above. One starting at 0.05 gives
  // -6, so it goes below.
  const box = frame.getBoundingClientRect()
  const topAbove = box.top + pos.top * box.height - GAP_PX - height
  const topBelow = box.top + pos.bottom * box.height + GAP_PX
  const above = topAbove >= EDGE_PX
  // The cap matters when a selection fills the page: in a window 800 high, a bar of 40 is put no
  // lower than 752, even if it then covers part of the text.
  const top = above ? topAbove : Math.min(topBelow, window.innerHeight - height - EDGE_PX)
  return { top, above, holes: selectionHandleHoles(box, pos) }
}
