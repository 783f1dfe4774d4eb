/*
 * Sorts a list by pointer or keyboard, both through one `lift` that holds the entry in the air and
 * a provisional order. The caller's `ids` are not touched: a drop reports the new order, and the
 * caller must pass it back as `ids` for it to stay. Cancelling clears the lift, so the caller's
 * order shows again. Each item only passes on what happens at its handle; the list decides what it
 * means.
 */
import { MotionConfig, Reorder, useDragControls } from 'motion/react'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { classNames } from '../utils/classNames'
import { Icon } from './icons/Icon'
import './sortableList.css'

interface SortableListProps<Id extends string | number> {
  ids: readonly Id[]
  /** Called once per drop, and only when the order has changed. */
  onReorder: (ids: Id[]) => void
  /** Names an entry's drag handle. */
  handleLabel: (id: Id) => string
  /** An entry's content; the handle stands at its right. */
  renderItem: (id: Id) => ReactNode
  className?: string
}

/** An entry in the air, with the order that dropping it now would give. */
interface Lift<Id> {
  id: Id
  order: Id[]
}

/**
 * A press must move this far before it becomes a drag, so a plain click on a handle lifts nothing.
 */
const DRAG_THRESHOLD_PX = 4
const ARROW_STEPS = new Map([
  ['ArrowUp', -1],
  ['ArrowDown', 1],
])

/** A vertical list that is sorted by dragging its handles, or from the keyboard. */
export function SortableList<Id extends string | number>({
  ids,
  onReorder,
  handleLabel,
  renderItem,
  className,
}: SortableListProps<Id>) {
  const [lift, showLift] = useState<Lift<Id> | null>(null)
  // The drag's callbacks run outside React and may come before the next render.
  const latest = useRef(lift)
  const hintId = useId()
  // During a lift the provisional order is drawn, so `ids` that change meanwhile show only once it
  // has ended.
  const order = lift?.order ?? [...ids]

  // The ref and the state must change together: callbacks read the ref at once, while the state
  // draws the list.
  function setLift(next: Lift<Id> | null) {
    latest.current = next
    showLift(next)
  }

  // The order is read before the lift is cleared. With ids 1, 2, 3 and the order 2, 1, 3 the first
  // place differs, so it is reported; an entry put back in its place reports nothing.
  function drop() {
    const dropped = latest.current?.order
    setLift(null)
    if (dropped?.some((id, at) => id !== ids[at])) onReorder(dropped)
  }

  function onHandleKey(id: Id, event: KeyboardEvent) {
    const step = ARROW_STEPS.get(event.key)
    if (event.key === ' ' || event.key === 'Enter') {
      if (lift) drop()
      else setLift({ id, order })
    } else if (lift && step) {
      // Up from the first place would give -1, which `toSpliced` counts from the end, hence the 0.
      // Past the end it simply appends. Moving b down in a, b, c gives 2, and putting b at 2 in a,
      // c makes a, c, b.
      const to = Math.max(0, order.indexOf(id) + step)
      setLift({ id, order: order.filter((other) => other !== id).toSpliced(to, 0, id) })
    } else if (lift && event.key === 'Escape') {
      setLift(null)
    } else {
      // Other keys, and arrows or Escape without a lift, keep their usual effect.
      return
    }
    // Otherwise Space and Enter would also click the handle, arrows could scroll the page, and
    // Escape would reach the key handlers of surrounding components.
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <MotionConfig reducedMotion="user">
      <Reorder.Group
        axis="y"
        className={classNames('sortable', className)}
        values={order}
        onReorder={(next) => latest.current && setLift({ ...latest.current, order: next })}
      >
        {order.map((id) => (
          <SortableItem
            key={id}
            id={id}
            label={handleLabel(id)}
            hintId={hintId}
            lifted={lift?.id === id}
            onLift={() => setLift({ id, order })}
            onDrop={drop}
            onCancel={() => latest.current?.id === id && setLift(null)}
            onKeyDown={(event) => onHandleKey(id, event)}
          >
            {renderItem(id)}
          </SortableItem>
        ))}
      </Reorder.Group>
      <p id={hintId} hidden>
        按空格键拿起，用上下方向键移动，再按空格键放下，按 Esc 取消
      </p>
      <p className="sr-only" aria-live="assertive">
        {lift && `第 ${order.indexOf(lift.id) + 1} 位，共 ${order.length} 位`}
      </p>
    </MotionConfig>
  )
}

interface SortableItemProps {
  id: string | number
  label: string
  hintId: string
  lifted: boolean
  onLift: () => void
  onDrop: () => void
  /**
   * Comes with a cancelled pointer and whenever the handle loses focus, so the list ignores it
   * unless this very entry is lifted.
   */
  onCancel: () => void
  onKeyDown: (event: KeyboardEvent) => void
  children: ReactNode
}

function SortableItem({ id, label, hintId, lifted, children, ...on }: SortableItemProps) {
  const controls = useDragControls()
  return (
    <Reorder.Item
      value={id}
      className="sortable-item"
      data-lifted={lifted ? '' : undefined}
      layout="position"
      dragListener={false}
      dragControls={controls}
      dragTransition={{ bounceStiffness: 900, bounceDamping: 60 }}
      onDragStart={on.onLift}
      onDragEnd={({ type }) => (type === 'pointercancel' ? on.onCancel() : on.onDrop())}
    >
      {children}
      <button
        type="button"
        className="sortable-handle"
        aria-label={label}
        aria-describedby={hintId}
        aria-pressed={lifted}
        onPointerDown={(event) => controls.start(event, { distanceThreshold: DRAG_THRESHOLD_PX })}
        onKeyDown={on.onKeyDown}
        onBlur={on.onCancel}
      >
        <Icon name="grip" size={20} />
      </button>
    </Reorder.Item>
  )
}
