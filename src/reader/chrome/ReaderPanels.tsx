/*
 * Puts the panel named by bottomPanel into a single ReaderSheet. The host owns which panel is
 * open, and closing only asks it for null; the state kept here is the panel last shown and the tab
 * of the contents. The sheet's contentKey follows the shown panel, so switching panels replaces
 * the content within the same sheet.
 */
import { useState } from 'react'
import type { TocEntry } from '../../../engine/src/protocol'
import type { ReaderSettings } from '../appearance/useReaderSettings'
import type { ReaderCommands } from '../host/bridge'
import type { Bookmarks } from '../marks/useBookmarks'
import { TocDrawer, type TocTab, TocTabSwitch } from './contents/TocDrawer'
import { ReaderSheet } from './ReaderSheet'
import { ReaderSettingsPanel } from './settings/ReaderSettingsPanel'
import { ThemeBrightnessPanel } from './settings/ThemeBrightnessPanel'

export type BottomPanel = 'toc' | 'theme' | 'settings'

export interface ReaderPanelsProps {
  /** An article has no contents, bookmarks, page count or typesetting. */
  profile: 'book' | 'article'
  bottomPanel: BottomPanel | null
  onBottomPanelChange: (panel: BottomPanel | null) => void
  toc: TocEntry[]
  currentChapterHref: string
  bookmarks: Bookmarks
  commands: Pick<ReaderCommands, 'prevPage' | 'nextPage' | 'goToHref' | 'closeNote'>
  settings: ReaderSettings
  /**
   * Has no effect on the contents, which use the 'tall' size. The host decides: ReaderChrome keeps
   * it false in the classic mode whatever the settings panel asked for.
   */
  fullHeight: boolean
  onFullHeightChange: (wanted: boolean) => void
}

const LABELS: Record<BottomPanel, string> = { toc: '目录', theme: '主题', settings: '字号与排版' }

/** The one sheet in which the contents, the theme and the settings open. */
export function ReaderPanels(props: ReaderPanelsProps) {
  const { bottomPanel, profile, settings } = props
  // A closing sheet still shows the panel that was open.
  const [last, setLast] = useState({ open: bottomPanel, shown: bottomPanel ?? 'settings' })
  const [tocTab, setTocTab] = useState<TocTab>('toc')
  // Setting state while rendering makes React render again before it goes on to the children.
  // Storing bottomPanel as open ends the repetition. Going from 'toc' to null leaves shown at
  // 'toc'.
  if (bottomPanel !== last.open) {
    setLast({ open: bottomPanel, shown: bottomPanel ?? last.shown })
    // Each opening starts on the contents, even if the bookmarks were looked at last.
    if (bottomPanel === 'toc') setTocTab('toc')
  }
  const { shown } = last
  const close = () => props.onBottomPanelChange(null)

  return (
    <ReaderSheet
      open={bottomPanel !== null}
      onClose={close}
      label={LABELS[shown]}
      variant={profile === 'book' && settings.readingMode === 'classic' ? 'card' : 'drawer'}
      size={shown === 'toc' ? 'tall' : props.fullHeight ? 'screen' : 'content'}
      header={shown === 'toc' && <TocTabSwitch value={tocTab} onChange={setTocTab} />}
      contentKey={shown}
    >
      {shown === 'toc' && (
        <TocDrawer
          key={tocTab}
          tab={tocTab}
          toc={props.toc}
          currentChapterHref={props.currentChapterHref.trim()}
          bookmarks={props.bookmarks}
          onNavigate={(href) => props.commands.goToHref(href)}
          onClose={close}
        />
      )}
      {shown === 'theme' && <ThemeBrightnessPanel settings={settings} />}
      {shown === 'settings' && (
        <ReaderSettingsPanel
          profile={profile}
          settings={settings}
          onFullscreenChange={props.onFullHeightChange}
        />
      )}
    </ReaderSheet>
  )
}
