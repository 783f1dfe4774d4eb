/*
 * Shows the menu of one deck at the place computed from the tapped button's anchor. The callbacks
 * that the parent passes decide which actions appear, and each choice goes through one function
 * that closes the menu first. Scrolling closes it too, as the anchor is a fixed position that
 * would no longer match the row. Deleting sits apart from the other actions, because it takes a
 * second tap.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { Menu, type MenuAnchor, placeMenu } from '../../ui/overlays/Menu'

interface DeckRowMenuProps {
  anchor: MenuAnchor
  onViewCards: () => void
  /** An item without its callback is left out. */
  onSwitch?: () => void
  isActiveDeck: boolean
  onAddWords?: () => void
  onRename?: () => void
  onDelete: () => void
  onClose: () => void
}

const DECK_MENU_CONFIRM_ROW_PX = 54
const DECK_DELETE_CONFIRM_MS = 5000
/** The backdrop keeps the wheel from the list, so it counts as scrolling too. */
const SCROLL_EVENTS = ['scroll', 'wheel']

/** The actions of one deck. It closes before it runs one. */
export function DeckRowMenu({ anchor, isActiveDeck, onDelete, onClose, ...on }: DeckRowMenuProps) {
  const actions: { icon: IconName; label: string; run?: () => void; isCurrent?: boolean }[] = [
    { icon: 'list', label: '查看词表', run: on.onViewCards },
    isActiveDeck
      ? { icon: 'check', label: '正在学习', run: on.onSwitch, isCurrent: true }
      : { icon: 'swap', label: '切换学习', run: on.onSwitch },
    { icon: 'plus', label: '添加单词', run: on.onAddWords },
    { icon: 'pencil', label: '重命名', run: on.onRename },
  ]
  // The entry for the current deck is subject to this too: without `onSwitch` it is missing, with
  // it the entry shows but is disabled.
  const items = actions.filter(({ run }) => run)
  const choose = (run?: () => void) => {
    onClose()
    run?.()
  }

  // Lets the listeners below, which are added once, still call the `onClose` of the latest render.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const onScroll = () => close()
    // Scroll events of an inner element do not bubble up to the window, so they are caught in the
    // capture phase. Removal has to pass the same flag and function, or the listener would stay.
    for (const type of SCROLL_EVENTS) window.addEventListener(type, onScroll, true)
    return () => {
      for (const type of SCROLL_EVENTS) window.removeEventListener(type, onScroll, true)
    }
  }, [])

  // The delete row is not among `items`, so its height is passed separately, at the size it has
  // once armed.
  const place = placeMenu(anchor, items.length, DECK_MENU_CONFIRM_ROW_PX)
  return (
    <Menu label="更多操作" place={place} onClose={onClose}>
      {items.map(({ icon, label, run, isCurrent }) => (
        <button
          key={label}
          type="button"
          role="menuitem"
          className="deck-menu-item"
          aria-current={isCurrent}
          disabled={isCurrent}
          onClick={() => choose(run)}
        >
          <Icon name={icon} />
          {label}
        </button>
      ))}
      <DeleteItem onDelete={() => choose(onDelete)} />
    </Menu>
  )
}

/** The first tap only arms it, for a few seconds. */
function DeleteItem({ onDelete }: { onDelete: () => void }) {
  const [armed, setArmed] = useState(false)
  // The cleanup stops the timer when the menu closes before the 5 seconds are over.
  useEffect(() => {
    if (!armed) return
    const timer = setTimeout(() => setArmed(false), DECK_DELETE_CONFIRM_MS)
    return () => clearTimeout(timer)
  }, [armed])
  return (
    <button
      type="button"
      role="menuitem"
      className="danger"
      style={armed ? { height: DECK_MENU_CONFIRM_ROW_PX } : undefined}
      onClick={armed ? onDelete : () => setArmed(true)}
      // Enter held down would arm it and delete in one go.
      onKeyDown={(event) => event.repeat && event.preventDefault()}
    >
      {armed ? (
        <span className="deck-menu-confirm">
          确认删除？
          <small>
            不可恢复 · <span className="phrase">已掌握卡片归档保留</span>
          </small>
        </span>
      ) : (
        <>
          <Icon name="trash" />
          删除
        </>
      )}
    </button>
  )
}
