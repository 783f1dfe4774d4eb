/*
 * Draws a header button that toggles a menu of actions placed by the button's position. Opening
 * mounts the panel, which measures the button and lists the items. Closing normally goes through
 * `useLeaving`, so the panel stays drawn in its leaving state for a while. `dropped` overrides
 * that and takes the panel away at once, when an item is chosen or the path changes while the menu
 * is open.
 */
import { type CSSProperties, type RefObject, useEffect, useRef, useState } from 'react'
import { getCurrentPath, subscribeRoute } from '../../platform/navigation/routeStore'
import { IconButton } from '../controls/Button'
import { Icon, type IconName } from '../icons/Icon'
import { Menu, placeMenu } from './Menu'
import { useLeaving } from './useLeaving'

const MENU_CLOSE_DELAY_MS = 160
const ITEM_DELAY_MS = 100

export interface MenuItem {
  icon: IconName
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
  const drop = () => {
    setOpen(false)
    setDropped(true)
  }

  useEffect(() => {
    if (!open) return
    const openedOn = getCurrentPath()
    return subscribeRoute(() => {
      // A route notice that leaves the path as it was at opening does not close the menu.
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
          // Without this reset, a menu that was once dropped would stay undrawn at the next
          // opening.
          setDropped(false)
          setOpen(!open)
        }}
      />
      {drawn && !dropped && (
        <MenuPanel
          btnRef={btnRef}
          items={items}
          closing={leaving}
          onClose={close}
          onItemClick={(item) => {
            drop()
            // The action runs 100 ms after the drop, so the menu is gone before it starts.
            setTimeout(item.onClick, ITEM_DELAY_MS)
          }}
        />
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
  // Measured once, when the panel mounts; the button is in the page by then, since its click opens
  // the menu.
  const [place] = useState(() => placeAtColumnEdge(btnRef.current, items.length))
  return (
    <Menu label="更多选项" place={place} closing={closing} onClose={onClose}>
      {items.map((item) => (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          className={item.danger ? 'danger' : undefined}
          onClick={() => onItemClick(item)}
        >
          <Icon name={item.icon} />
          <span className="one-line">{item.label}</span>
          {item.count !== undefined && item.count > 0 && <small>{item.count}</small>}
        </button>
      ))}
    </Menu>
  )
}

function placeAtColumnEdge(button: HTMLElement | null, itemCount: number): CSSProperties {
  const { top, bottom, right } = button?.getBoundingClientRect() ?? new DOMRect()
  return placeMenu({ top, bottom, right: columnRight(button) ?? right }, itemCount)
}

/**
 * The right edge of the content inside the padding, or null when the button has no header around
 * it or no `main` stands beside that header. A header ending at 700 and a `main` ending at 1200,
 * with paddings of 16 and 24, give 700 - 24 = 676.
 */
function columnRight(button: HTMLElement | null): number | null {
  const header = button?.closest('header')
  const main = header?.parentElement?.querySelector(':scope > main')
  if (!header || !main) return null
  // In a wide window the page's body spans it all, and only the header keeps to the column.
  const right = Math.min(header.getBoundingClientRect().right, main.getBoundingClientRect().right)
  const gutter = Math.max(paddingRight(header), paddingRight(main))
  return right - gutter
}

function paddingRight(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).paddingRight)
}
