/*
 * Frames the notebook page: header, skeleton, list and the switch between two view modes. The list
 * reports upward through two setters: its first page ends the skeleton, and an open pair hides the
 * switch. The view mode flows down to the list and is remembered in localStorage, where failures
 * are tolerated.
 */
import { useState } from 'react'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { useIsCurrentPath } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { useKeyboardOpen } from '../../ui/keyboardOpen'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { NotebookSkeleton } from '../../ui/skeletons/tabPages'
import type { StagingViewMode } from './StagedEntries'
import { StagingList } from './StagingList'
import './stagingPage.css'

const VIEW_MODE_KEY = 'staging_view_mode'
/**
 * Pairs of stored value and label. The values are saved on the device, so renaming 'word' would
 * lose that saved choice.
 */
const VIEW_MODES = [
  ['sentence', '标准'],
  ['word', '精简'],
] as const

/** The notebook of staged words. */
export function StagingPage() {
  // The function is passed, not called, so storage is read on the first render only.
  const [viewMode, setViewMode] = useState(readStagingViewMode)
  // Both flags start false because the list reports only a change to true and the way back.
  const [isFocused, setFocused] = useState(false)
  const [isReady, setReady] = useState(false)
  const isKeyboardOpen = useKeyboardOpen()
  // The notebook also stays in view under the word-link page, which then takes all input.
  const isCurrent = useIsCurrentPath(ROUTES.staging)
  // Handles the back key only while this is the current path; otherwise it would compete with the
  // page lying above.
  useHardwareBack(ROUTES.bookshelf, undefined, isCurrent)

  return (
    <div className="page staging-page" inert={!isCurrent}>
      <SubPageHeader
        title="我的摘录"
        backLabel="返回书架"
        onBack={() => goBackTo(ROUTES.bookshelf)}
      />
      <SkeletonGate className="page-gate" ready={isReady} skeleton={<NotebookSkeleton />}>
        <StagingList
          viewMode={viewMode}
          onFocusActiveChange={setFocused}
          onDataReadyChange={setReady}
        />
      </SkeletonGate>
      <fieldset
        className="staging-views"
        aria-label="显示方式"
        data-view={viewMode}
        hidden={isFocused || isKeyboardOpen}
      >
        {VIEW_MODES.map(([mode, label]) => (
          <button
            key={mode}
            type="button"
            aria-pressed={mode === viewMode}
            onClick={() => {
              setViewMode(mode)
              // Saved on each tap, after the state is set; the view changes even when storage
              // refuses the write.
              writeStagingViewMode(mode)
            }}
          >
            {label}
          </button>
        ))}
      </fieldset>
    </div>
  )
}

function readStagingViewMode(): StagingViewMode {
  try {
    // Whatever isn't 'word', including a missing entry or an unknown value, falls back to
    // 'sentence'.
    return localStorage.getItem(VIEW_MODE_KEY) === 'word' ? 'word' : 'sentence'
  } catch {
    // Access to localStorage can throw, for example when the browser blocks storage; the page must
    // still render.
    return 'sentence'
  }
}

function writeStagingViewMode(mode: StagingViewMode): void {
  try {
    localStorage.setItem(VIEW_MODE_KEY, mode)
  } catch {
    // The choice then lasts until the app closes.
  }
}
