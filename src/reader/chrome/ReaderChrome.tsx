import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { pageTurnOfKey } from '../../../engine/src/shared/pageTurnKeys'
import { IconButton } from '../../ui/controls/Button'
import { percentOf } from '../../ui/controls/Progress'
import { Icon } from '../../ui/icons/Icon'
import { useEscapeKey } from '../../ui/overlays/useEscapeKey'
import { factLine } from '../../utils/text/factLine'
import { ListenIcon, listenLabel } from '../listen/ListenIcon'
import type { TtsState } from '../listen/playbackStore'
import { useFocusAfterClicks, useFocusOnBars } from '../screen/readerFocus'
import { type BottomPanel, ReaderPanels, type ReaderPanelsProps } from './ReaderPanels'
import './readerChrome.css'

interface ReaderChromeProps extends Omit<ReaderPanelsProps, 'fullHeight' | 'onFullHeightChange'> {
  /** The bars are up. */
  visible: boolean
  onToggle: () => void
  /** The lookup panel is open, which puts the bars and the rail away. */
  panelOpen: boolean
  /** The classic keys take the place of the bars and the rail. */
  hideLauncher: boolean
  bookTitle: string
  chapterTitle: string
  bookSubline?: string
  onBack: () => void
  currentPage: number
  totalPages: number
  /** Place in the whole book from 0 to 1. */
  percentage: number
  ttsState: TtsState
  ttsLoginRequired: boolean
  onTtsPress: () => void
}

/** The controls over the page: the progress rail that brings them up, two bars, and the panels. */
export function ReaderChrome(props: ReaderChromeProps) {
  const { visible, onToggle, hideLauncher } = props
  const [wantsFullHeight, setWantsFullHeight] = useState(false)
  const fullHeight = wantsFullHeight && !hideLauncher
  const covered = props.panelOpen || fullHeight
  const percent = percentOf(props.percentage)
  const rootRef = useRef<HTMLDivElement>(null)
  useFocusOnBars(rootRef, visible && !covered)
  useFocusAfterClicks()
  usePageTurnKeys(props.commands, props.bottomPanel !== null)
  // A note lies in the page, below everything else that Escape closes.
  useEscapeKey(true, props.commands.closeNote)
  // Bars that come back under an open panel, with another reading mode, are newer than the panel.
  useEscapeKey(visible && !props.bottomPanel, onToggle)

  return (
    <div ref={rootRef} className="chrome" data-visible={visible ? '' : undefined}>
      {visible && (
        <div
          className="chrome-tap-layer"
          aria-hidden="true"
          onClick={onToggle}
          onWheel={onToggle}
          onTouchMove={onToggle}
        />
      )}
      {!hideLauncher && (
        <>
          <button
            type="button"
            className="chrome-rail"
            aria-label={visible ? '收起控制' : '显示控制'}
            aria-expanded={visible}
            inert={covered}
            tabIndex={visible ? -1 : undefined}
            style={{ '--value': `${percent}%` } as CSSProperties}
            onClick={onToggle}
          />
          <TopBar {...props} shown={visible && !covered} />
          <BottomBar {...props} shown={visible && !covered} percent={percent} />
        </>
      )}
      <ReaderPanels {...props} fullHeight={fullHeight} onFullHeightChange={setWantsFullHeight} />
    </div>
  )
}

export function pageIndicatorText(currentPage: number, totalPages: number): string {
  return totalPages > 0 ? `${currentPage} / ${totalPages}` : '--- / ---'
}

function TopBar({ shown, bookTitle, bookmarks, ...props }: ReaderChromeProps & { shown: boolean }) {
  const title = props.chapterTitle || bookTitle
  const subline = factLine(bookTitle !== title && bookTitle, props.bookSubline)
  const marked = bookmarks.hasBookmarkInView
  return (
    <header className="chrome-bar chrome-top" inert={!shown} aria-hidden={!shown}>
      <IconButton icon="back" label="返回" onClick={props.onBack} />
      <div lang="en">
        <h1 className="one-line">{title || '阅读'}</h1>
        {subline && <p className="one-line">{subline}</p>}
      </div>
      {props.profile === 'book' && (
        <IconButton
          icon={marked ? 'bookmark-full' : 'bookmark'}
          label={marked ? '取消本页书签' : '加书签'}
          data-marked={marked ? '' : undefined}
          disabled={!bookmarks.canAdd}
          onClick={bookmarks.toggle}
        />
      )}
    </header>
  )
}

function BottomBar(props: ReaderChromeProps & { shown: boolean; percent: number }) {
  const { shown, percent, bottomPanel, ttsState, ttsLoginRequired } = props
  const isBook = props.profile === 'book'
  const opens = (panel: BottomPanel) => ({
    'aria-pressed': panel === bottomPanel,
    onClick: () => props.onBottomPanelChange(panel === bottomPanel ? null : panel),
  })
  return (
    <footer className="chrome-bar chrome-bottom" inert={!shown} aria-hidden={!shown}>
      {isBook && (
        <button type="button" aria-label="目录" {...opens('toc')}>
          <Icon name="list" />
        </button>
      )}
      <button type="button" aria-label="主题" {...opens('theme')}>
        <Icon name="sun" />
      </button>
      <button type="button" className="chrome-type" aria-label="字号与排版" {...opens('settings')}>
        aA
      </button>
      <button
        type="button"
        aria-label={listenLabel(ttsState, ttsLoginRequired)}
        aria-pressed={ttsState !== 'idle'}
        onClick={props.onTtsPress}
      >
        <ListenIcon locked={ttsLoginRequired} />
      </button>
      {isBook && (
        <p className="num" role="img" aria-label={`进度 ${percent}%`}>
          {pageIndicatorText(props.currentPage, props.totalPages)}
          <small>{percent}%</small>
        </p>
      )}
    </footer>
  )
}

/**
 * For keys pressed while the focus is outside the reader page, which hears its own. Under an open panel only
 * the arrows turn pages, since the other keys scroll what was last pressed.
 */
function usePageTurnKeys(commands: ReaderChromeProps['commands'], isUnderPanel: boolean): void {
  useEffect(() => {
    const turnPage = (event: KeyboardEvent) => {
      const turn = pageTurnOfKey(event)
      if (!turn || (isUnderPanel && !event.key.startsWith('Arrow'))) return
      // The browser would scroll as well, whatever was clicked last.
      event.preventDefault()
      commands[turn]()
    }
    window.addEventListener('keydown', turnPage)
    return () => window.removeEventListener('keydown', turnPage)
  }, [commands, isUnderPanel])
}
