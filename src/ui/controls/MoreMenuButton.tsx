/*
 * Shows a button that opens a menu in a portal on the body and handles its placing, closing and
 * arrow keys. `open` holds what is wanted, `useLeaving` turns it into `drawn` and `leaving` so the
 * panel can fade, and `dropped` hides the panel without that fade. The panel works out its
 * position once as it mounts, from the button and the page's column.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useCloseOnOverlayEvent } from '../../platform/navigation/overlayEvent'
import { getCurrentPath, subscribeRoute } from '../../platform/navigation/routeStore'
import { Icon, type IconName } from '../look/Icon'
import { IconButton } from './Button'
import { stopping, useModalFocus } from './modalFocus'
import { useLeaving } from './motion'

const MENU_CLOSE_DELAY_MS = 160
const ITEM_DELAY_MS = 100

export interface MenuItem {
  icon: IconName
  /**
   * Also the React key of the item, so labels must differ within one menu.
   */
  label: string
  /** Shown at the right end when above 0. */
  count?: number
  danger?: boolean
  onClick: () => void
}

/** The "更多选项" button of a page header with its menu. */
export function MoreMenuButton({ items }: { items: readonly MenuItem[] }) {
  const btnRef = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  // A chosen item and a change of screen drop the menu at once, everything else lets it fade.
  const [dropped, setDropped] = useState(false)
  const { drawn, leaving } = useLeaving(open, MENU_CLOSE_DELAY_MS)
  const close = () => setOpen(false)
  // Closing alone would leave the panel drawn while it fades; `dropped` takes it off the page in
  // the same render.
  const drop = () => {
    setOpen(false)
    setDropped(true)
  }
  useCloseOnOverlayEvent(open, close)

  // Listens only while the menu is open. Route notices that leave the path as it was on opening
  // are ignored, so only a real change of path drops the menu.
  useEffect(() => {
    if (!open) return
    const openedOn = getCurrentPath()
    return subscribeRoute(() => {
      if (getCurrentPath() === openedOn) return
      setOpen(false)
      setDropped(true)
    })
  }, [open])

  return (
    <>
      <IconButton
        ref={btnRef}
        icon="more"
        size={20}
        label="更多选项"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => {
          // Left set from an earlier drop, this would keep the reopened menu hidden.
          setDropped(false)
          setOpen(!open)
        }}
      />
      {drawn &&
        !dropped &&
        createPortal(
          <>
            <div className="menu-backdrop" aria-hidden="true" onClick={stopping(close)} />
            <MenuPanel
              btnRef={btnRef}
              items={items}
              closing={leaving}
              onClose={close}
              onItemClick={(item) => {
                drop()
                // Runs after the panel is off the page, and still runs if this button unmounts
                // meanwhile.
                setTimeout(item.onClick, ITEM_DELAY_MS)
              }}
            />
          </>,
          document.body,
        )}
    </>
  )
}

interface MenuPanelProps {
  btnRef: RefObject<HTMLElement | null>
  items: readonly MenuItem[]
  onItemClick: (item: MenuItem) => void
  closing: boolean
  onClose: () => void
}

function MenuPanel({ btnRef, items, onItemClick, closing, onClose }: MenuPanelProps) {
  // Measured in the initializer, so a later resize or a change in the number of items doesn't move
  // an open menu.
  const [place] = useState(() => placeMenu(btnRef.current, items.length))
  const panelRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useModalFocus(panelRef, !closing, onClose)
  return (
    <div
      ref={panelRef}
      className="menu"
      role="menu"
      aria-label="更多选项"
      tabIndex={-1}
      style={place}
      data-leaving={closing ? '' : undefined}
      onKeyDown={(event) => {
        goToNextItem(event)
        onKeyDown(event)
      }}
    >
      {items.map((item) => (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          className={item.danger ? 'danger' : undefined}
          onClick={stopping(() => onItemClick(item))}
        >
          <Icon name={item.icon} />
          <span className="one-line">{item.label}</span>
          {item.count !== undefined && item.count > 0 && <small>{item.count}</small>}
        </button>
      ))}
    </div>
  )
}

/** The arrow keys go round the items. */
function goToNextItem(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  event.preventDefault()
  const items = [...event.currentTarget.querySelectorAll('button')]
  // This is -1 while the panel itself has the focus; Down then goes to the first item and Up to
  // the last. With four items, Down from 3 gives 4 % 4 = 0, and Up from 0 gives -1, which `at`
  // reads as the last.
  const at = items.indexOf(document.activeElement as HTMLButtonElement)
  const next = event.key === 'ArrowDown' ? (at + 1) % items.length : Math.max(at, 0) - 1
  items.at(next)?.focus()
}

const WIDTH = 140
const ITEM_HEIGHT = 36
const EDGE = 8
const GAP = 14

/** Below the button at the page column's right edge; above it when there is no room below. */
function placeMenu(button: HTMLElement | null, itemCount: number): CSSProperties {
  const box = button?.getBoundingClientRect() ?? new DOMRect()
  // Reckoned, not measured, as the panel isn't in the page yet: three items give 3 * 36 + 8 = 116.
  // Rows of another height would need a new `ITEM_HEIGHT`.
  const height = itemCount * ITEM_HEIGHT + 8
  const right = columnRight(button) ?? box.right
  const left = Math.min(Math.max(right - WIDTH, EDGE), window.innerWidth - EDGE - WIDTH)

  let top = box.bottom + GAP
  const overflow = top + height - window.innerHeight
  if (overflow > 0) {
    // In a window 800 high, a button from 700 to 740 puts a 116 high menu at 754, which overflows
    // by 70, so it goes above at 700 - 14 - 116 = 570. If that is too high up, the menu is pushed
    // up to end 8 above the window's bottom, but never starts above 8.
    const above = box.top - GAP - height
    top = above >= EDGE ? above : Math.max(EDGE, top - overflow - EDGE)
  }
  return { left, top }
}

/**
 * Null unless the button is in a header with a `main` beside it; the menu then lines up with the
 * button's own right edge.
 */
function columnRight(button: HTMLElement | null): number | null {
  const header = button?.closest('header')
  const main = header?.parentElement?.querySelector(':scope > main')
  // In a wide window the page's body spans it all, and only the header keeps to the column.
  return header && main ? Math.min(innerRight(header), innerRight(main)) : null
}

function innerRight(element: Element): number {
  const padding = Number.parseFloat(getComputedStyle(element).paddingRight)
  return element.getBoundingClientRect().right - padding
}
