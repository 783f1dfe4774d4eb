/*
 * Draws one row of keys for the classic reading mode, with menuMode choosing between the paging
 * keys and the menu. The row holds no state of its own: page numbers, the open panel, bookmarks
 * and speech come in as props, and each press goes back through a callback. The middle paging key
 * asks for the menu, and the menu's first key asks for paging again. Both rows build their buttons
 * with Key, which keeps the handling of focus in one place.
 */
import type { ComponentProps } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { Icon } from '../../ui/icons/Icon'
import { ListenIcon, listenLabel } from '../listen/ListenIcon'
import type { TtsState } from '../listen/playbackStore'
import type { Bookmarks } from '../marks/useBookmarks'
import { pageIndicatorText } from './ReaderChrome'
import type { BottomPanel } from './ReaderPanels'
import './classicBottomBar.css'

interface ClassicBottomBarProps {
  currentPage: number
  /**
   * While this is 0 the paging row shows '--- / ---'; page 3 of 120 shows as '3 / 120'.
   */
  totalPages: number
  /** The row shows the menu instead of the paging keys. */
  menuMode: boolean
  bottomPanel: BottomPanel | null
  onBottomPanelChange: (panel: BottomPanel | null) => void
  onPrev: () => void
  onNext: () => void
  onOpenControls: () => void
  onExitMenu: () => void
  onLeaveBook: () => void
  bookmarks: Pick<Bookmarks, 'hasBookmarkInView' | 'canAdd' | 'toggle'>
  /** Faded out, and taps go through it. */
  hidden: boolean
  ttsState: TtsState
  ttsLoginRequired: boolean
  onTtsPress: () => void
}

/**
 * The const assertion keeps the first entries as literal types, so that MenuKeys can pass them on
 * as a BottomPanel.
 */
const CLASSIC_MENU_KEYS = [
  ['toc', '目录'],
  ['theme', '主题'],
  ['settings', '字体'],
] as const

/** The row of keys of the classic reading mode: paging, or a menu in its place. */
export function ClassicBottomBar(props: ClassicBottomBarProps) {
  return (
    <div className="classic-bar" inert={props.hidden}>
      {props.menuMode ? <MenuKeys {...props} /> : <PagingKeys {...props} />}
    </div>
  )
}

function PagingKeys(props: ClassicBottomBarProps) {
  return (
    <>
      <Key aria-label="上一页" data-width="wide" onPress={props.onPrev}>
        <Icon name="back" size={16} />
      </Key>
      <Key aria-label="打开控制面板" onPress={props.onOpenControls}>
        <span className="classic-pages one-line num">
          {pageIndicatorText(props.currentPage, props.totalPages)}
        </span>
        <Icon name="sliders" size={16} />
      </Key>
      <Key aria-label="下一页" data-width="wide" onPress={props.onNext}>
        <Icon name="chevron" size={16} />
      </Key>
    </>
  )
}

/**
 * Pressing the key of the open panel sends null, while another key swaps the panel: with 'theme'
 * open, 主题 sends null and 目录 sends 'toc'. The listening key counts as pressed in any state but
 * 'idle'.
 */
function MenuKeys({ bottomPanel, bookmarks, ttsState, ...props }: ClassicBottomBarProps) {
  const marked = bookmarks.hasBookmarkInView
  return (
    <>
      <Key aria-label="返回翻页" data-width="narrow" onPress={props.onExitMenu}>
        <Icon name="back" size={16} />
      </Key>
      {CLASSIC_MENU_KEYS.map(([panel, label]) => (
        <Key
          key={panel}
          aria-pressed={panel === bottomPanel}
          onPress={() => props.onBottomPanelChange(panel === bottomPanel ? null : panel)}
        >
          {label}
        </Key>
      ))}
      <Key
        aria-label={listenLabel(ttsState, props.ttsLoginRequired)}
        aria-pressed={ttsState !== 'idle'}
        data-width="narrow"
        onPress={props.onTtsPress}
      >
        <ListenIcon locked={props.ttsLoginRequired} size={16} />
      </Key>
      <Key
        aria-label={marked ? '取消本页书签' : '加书签'}
        data-width="narrow"
        data-marked={marked ? '' : undefined}
        disabled={!bookmarks.canAdd}
        onPress={bookmarks.toggle}
      >
        <Icon name={marked ? 'bookmark-full' : 'bookmark'} size={16} />
      </Key>
      {/* The phone has its back button for this. */}
      {!nativeBridge.isNative() && (
        <Key aria-label="退出阅读" data-width="narrow" onPress={props.onLeaveBook}>
          <Icon name="close" size={16} />
        </Key>
      )}
    </>
  )
}

/** A key never keeps the focus, and a press with the mouse leaves the page's text selection alone. */
function Key({ onPress, ...rest }: ComponentProps<'button'> & { onPress: () => void }) {
  return (
    <button
      type="button"
      className="classic-key classic-key-pop"
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ currentTarget }) => {
        onPress()
        // A mouse press is already kept from giving focus, so this drops focus gained in other
        // ways, such as with the Tab key.
        currentTarget.blur()
      }}
      {...rest}
    />
  )
}
