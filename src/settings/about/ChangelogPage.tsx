/*
 * Lists the releases, stored copy first and server copy after, and lets the reader jump between
 * them through a contents sheet. useChangelog owns the entries and the sync state; the page owns
 * the scroll position and the sheet. Card elements are kept by list index, and the same index
 * travels through the sheet and back to showEntry, so cards, entries and contents rows must keep
 * one order. The running build is loaded separately and serves just to mark the current entry.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { usePageText } from '../../platform/pageTexts/usePageText'
import { getBuildChannel } from '../../platform/updates/buildChannel'
import { getInstalledBuildCode } from '../../platform/updates/updateFeed'
import { Button } from '../../ui/controls/Button'
import { SettingsPage } from '../../ui/controls/SettingsPage'
import { StateMessage } from '../../ui/controls/StateMessage'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { ChangelogSkeleton } from '../../ui/skeletons/settings'
import { useLoaded } from '../../ui/useLoaded'
import { ChangelogEntryCard } from './ChangelogEntryCard'
import { ChangelogTocSheet } from './ChangelogTocSheet'
import {
  fetchChangelog,
  isCurrentBuildEntry,
  loadChangelogCache,
  normalizeChannel,
  saveChangelogCache,
  visibleEntryIndex,
} from './changelog'
import './changelog.css'

/** How far below the top of the view the card being read begins. */
const READING_LINE_PX = 8

export function ChangelogPage() {
  useHardwareBack(ROUTES.settingsAbout)
  const text = usePageText('changelog')
  const { entries, failed, syncing, sync } = useChangelog()
  // Until the build is known both values are null, and no entry is marked as current.
  const { build = null, channel = null } = useLoaded(loadRunningBuild, 'changelog').value ?? {}
  const [toc, setToc] = useState({ open: false, activeIdx: 0 })
  const viewRef = useRef<HTMLElement>(null)
  const cards = useRef<(HTMLElement | null)[]>([])

  // Pixels from the top of the scrolling view to the top of a card, negative once the card has
  // begun above it. A card without an element counts as infinitely far below, so it is never taken
  // for the one being read.
  const distanceOf = (index: number) =>
    (cards.current[index]?.getBoundingClientRect().top ?? Infinity) -
    viewRef.current!.getBoundingClientRect().top
  const openToc = () => {
    const { scrollTop, scrollHeight, clientHeight } = viewRef.current!
    // The last cards may be too short to reach the reading line, so the end of the list is
    // detected separately. The 2 pixels absorb fractional scroll positions: with a scrollHeight of
    // 3000 and a clientHeight of 800, the end begins at 2198.
    const atEnd = scrollTop >= scrollHeight - clientHeight - 2
    const tops = entries.map((_, index) => distanceOf(index))
    setToc({ open: true, activeIdx: visibleEntryIndex(tops, READING_LINE_PX, atEnd) })
  }
  const showEntry = (index: number) => {
    setToc({ open: false, activeIdx: index })
    const view = viewRef.current!
    // Stops the card at the reading line, not at the very edge. visibleEntryIndex counts a card
    // that begins exactly on the line as being read, so both agree on the same index.
    const distance = distanceOf(index) - READING_LINE_PX
    // Jumps of more than two screens happen at once rather than gliding past many cards. In a view
    // 800 high, a distance of 1500 is scrolled smoothly and one of 2000 instantly.
    const isFar = Math.abs(distance) > 2 * view.clientHeight
    view.scrollBy({ top: distance, behavior: isFar ? 'instant' : 'smooth' })
  }

  // A contents list is of no use for a single version, so the button needs at least two entries;
  // the sheet's open flag below has the same condition.
  const tocButton = entries.length > 1 && (
    <Button variant="plain" small aria-label="版本目录" onClick={openToc}>
      {text('tocLabel', '目录')}
    </Button>
  )
  // The gate opens as soon as there are entries or the sync has failed. A failure with entries
  // adds the offline note above them, and one without entries shows the error message instead. The
  // failed flag survives while a retry runs, so the note stays in place with its button disabled.
  return (
    <SettingsPage
      title={text('pageTitle', '更新日志')}
      back={ROUTES.settingsAbout}
      actions={tocButton}
      scrollRef={viewRef}
    >
      <SkeletonGate route ready={entries.length > 0 || failed} skeleton={<ChangelogSkeleton />}>
        {failed && entries.length > 0 && (
          <p className="changelog-offline t-sub muted">
            {text('offlineNote', '网络不可用 · 显示上次同步的内容')}
            <Button small disabled={syncing} onClick={sync}>
              {syncing ? '同步中…' : '重试'}
            </Button>
          </p>
        )}
        {failed && entries.length === 0 && (
          <StateMessage kind="error" title={text('errorText', '无法加载更新日志，请检查网络')}>
            <Button small disabled={syncing} onClick={sync}>
              {syncing ? '重试中…' : text('retryLabel', '重试')}
            </Button>
          </StateMessage>
        )}
        {entries.map((entry, index) => (
          <ChangelogEntryCard
            key={index}
            entry={entry}
            isLatest={index === 0}
            isCurrent={isCurrentBuildEntry(entry, build, channel)}
            cardRef={(card) => {
              // React passes null when the card is detached, which distanceOf then treats as
              // infinitely far.
              cards.current[index] = card
            }}
          />
        ))}
      </SkeletonGate>
      <ChangelogTocSheet
        open={toc.open && entries.length > 1}
        entries={entries}
        activeIdx={toc.activeIdx}
        currentBuild={build}
        currentChannel={channel}
        onSelect={showEntry}
        onClose={() => setToc({ ...toc, open: false })}
      />
    </SettingsPage>
  )
}

/** The stored copy at once, then the server's. */
function useChangelog() {
  // The initialiser runs on the first render alone, so storage is not read and parsed again on
  // later ones.
  const [state, setState] = useState(() => ({
    entries: loadChangelogCache() ?? [],
    failed: false,
    syncing: false,
  }))
  const sync = useCallback(async () => {
    setState((current) => ({ ...current, syncing: true }))
    try {
      const entries = await fetchChangelog()
      saveChangelogCache(entries)
      // Reached after a successful fetch, which never returns an empty list. The catch keeps the
      // entries already held, so a failed sync doesn't blank the page.
      setState({ entries, failed: false, syncing: false })
    } catch {
      setState((current) => ({ ...current, failed: true, syncing: false }))
    }
  }, [])
  // sync has no dependencies and keeps its identity, so the effect runs on mount and not after
  // each state change it causes. `void` drops the promise, because an effect may return nothing
  // but a cleanup function.
  useEffect(() => void sync(), [sync])
  return { ...state, sync }
}

async function loadRunningBuild() {
  const [build, channel] = await Promise.all([getInstalledBuildCode(), getBuildChannel()])
  // A build of 0 becomes null because entries without a usable versionCode are given 0; otherwise
  // an unknown build would match them and be marked as current.
  return { build: build !== null && build > 0 ? build : null, channel: normalizeChannel(channel) }
}
