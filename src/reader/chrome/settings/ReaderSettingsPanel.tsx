/*
 * Shows the reader's settings as one view at a time: a tab, or a sub-view opened from it. `view`
 * is the sub-view if there is one and the tab otherwise, and it decides the content, the height
 * motion and the return to the top. The tabs get `showSubView` to open a deeper page, and the back
 * button, the back navigation and a chosen font lead out again through the same function. The
 * settings themselves live in the `settings` object, so this component keeps only the navigation
 * state.
 */
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import { useCloseOnBack } from '../../../platform/navigation/overlayEvent'
import { IconButton } from '../../../ui/controls/Button'
import type { ReaderSettings } from '../../appearance/useReaderSettings'
import { LookupPanelContentRows } from '../../panel/config/LookupPanelContentRows'
import { useHeightMotion } from '../boxMotion'
import { sheetScrollerOf } from '../ReaderSheet'
import { AnnotateTab, TierFilterGrid } from './annotation'
import { AdvancedTypesetting, FontGrid, TypesetTab } from './typesetting'
import './readerSettings.css'

interface ReaderSettingsPanelProps {
  profile: 'book' | 'article'
  settings: ReaderSettings
  onFullscreenChange: (wanted: boolean) => void
}

/**
 * The order matters: `TabBar` passes the index of the lit tab to the stylesheet as `--lit`.
 */
const SETTINGS_TABS = [
  { value: 'typeset', label: '排版' },
  { value: 'annotate', label: '标注与查词' },
] as const

/**
 * Its keys define the `SubView` type, so a new sub-view starts with a title here and also needs
 * its own branch in the render.
 */
const SUB_VIEW_TITLES = {
  font: '字体',
  advanced: '高级排版',
  tier: '分级档位筛选',
  lookupPanel: '面板内容',
}

type SettingsTab = (typeof SETTINGS_TABS)[number]['value']
type SubView = keyof typeof SUB_VIEW_TITLES

const TAB_CHANGE_MS = 220
const SUB_VIEW_CHANGE_MS = 240

/** Typesetting, annotation and lookup settings; each control applies at once. */
export function ReaderSettingsPanel(props: ReaderSettingsPanelProps) {
  const { settings, onFullscreenChange } = props
  const isBook = props.profile === 'book'
  // An article starts on the annotation tab and stays there, since the tab bar, the one place that
  // calls `setTab`, is rendered only for books.
  const [tab, setTab] = useState<SettingsTab>(isBook ? 'typeset' : 'annotate')
  const [subView, setSubView] = useState<SubView | null>(null)
  // Undefined until the first change of view, so the panel's first view carries no
  // `data-entrance`.
  const [entrance, setEntrance] = useState<'tab' | 'deeper' | 'back'>()
  // The tab is kept while a sub-view covers it, so setting `subView` to null returns to the tab it
  // was opened from. As the `key` of the column, `view` also makes React build the column anew on
  // each change.
  const view = subView ?? tab
  const panelRef = useRef<HTMLDivElement>(null)

  useHeightMotion(panelRef, view, entrance === 'tab' ? TAB_CHANGE_MS : SUB_VIEW_CHANGE_MS)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view starts at its top
  useLayoutEffect(() => {
    // Done in a layout effect, before the browser paints, so the new view does not show at the old
    // scroll position first.
    sheetScrollerOf(panelRef.current)?.scrollTo({ top: 0 })
  }, [view])

  useCloseOnBack(subView !== null, () => showSubView(null))

  const wantsFullscreen = subView === 'lookupPanel'
  useLayoutEffect(() => {
    onFullscreenChange(wantsFullscreen)
    // The cleanup withdraws the request when the sub-view is left and also when the whole panel
    // unmounts while it is open. Without it the parent would stay in fullscreen.
    // `onFullscreenChange` should keep its identity between renders, as a new function runs the
    // cleanup and the effect again.
    return () => onFullscreenChange(false)
  }, [wantsFullscreen, onFullscreenChange])

  function showSubView(next: SubView | null): void {
    setSubView(next)
    setEntrance(next ? 'deeper' : 'back')
  }

  return (
    <div ref={panelRef} className="reader-settings">
      <div key={view} className="reader-sheet-column" data-entrance={entrance}>
        {subView && (
          <header>
            <IconButton icon="back" size={20} label="返回" onClick={() => showSubView(null)} />
            <h2>{SUB_VIEW_TITLES[subView]}</h2>
          </header>
        )}
        {view === 'typeset' && <TypesetTab settings={settings} onOpen={showSubView} />}
        {view === 'annotate' && (
          <AnnotateTab settings={settings} offersGlosses={isBook} onOpen={showSubView} />
        )}
        {view === 'font' && (
          <FontGrid
            current={settings.fontName}
            onPick={(key) => {
              settings.setFontName(key)
              // Picking a font also closes the list, unlike the other sub-views, which stay open
              // after a change.
              showSubView(null)
            }}
          />
        )}
        {view === 'advanced' && <AdvancedTypesetting settings={settings} />}
        {view === 'tier' && <TierFilterGrid settings={settings} />}
        {view === 'lookupPanel' && (
          <LookupPanelContentRows
            config={settings.lookupPanelConfig}
            onChange={settings.setLookupPanelConfig}
          />
        )}
      </div>
      {isBook && !subView && (
        <TabBar
          chosen={tab}
          onChoose={(next) => {
            setTab(next)
            setEntrance('tab')
          }}
        />
      )}
    </div>
  )
}

/** The indicator follows the finger at once; the tab changes when it lifts. */
function TabBar(props: { chosen: SettingsTab; onChoose: (tab: SettingsTab) => void }) {
  // Holds the tab under a pressed main button and is null otherwise. Sliding off the tab or
  // lifting clears it, and the selection itself waits for the click. A keyboard click sets no
  // press and still changes the tab.
  const [pressed, setPressed] = useState<SettingsTab | null>(null)
  // The pressed tab wins over the chosen one. With the first chosen and the second pressed, `lit`
  // is 1 while `aria-selected` stays on the first.
  const lit = SETTINGS_TABS.findIndex(({ value }) => value === (pressed ?? props.chosen))
  return (
    <div className="reader-settings-tabs">
      <div role="tablist" aria-label="设置分类" style={{ '--lit': lit } as CSSProperties}>
        {SETTINGS_TABS.map(({ value, label }, index) => (
          <button
            key={value}
            type="button"
            role="tab"
            aria-selected={value === props.chosen}
            data-lit={index === lit}
            onPointerDown={({ button }) => button === 0 && setPressed(value)}
            onPointerUp={() => setPressed(null)}
            onPointerLeave={() => setPressed(null)}
            onClick={() => props.onChoose(value)}
          >
            {label}
          </button>
        ))}
      </div>
    </div>
  )
}
