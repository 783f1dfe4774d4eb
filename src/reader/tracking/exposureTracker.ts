/*
 * Follows which chapter is open and for how long, and stores the lemmas of what was read. Location
 * reports open and close visits, while section texts are kept aside until a visit ends. Visible
 * units take a shorter path and are stored as they are reported. When the page may go away, a
 * visit that already qualifies is parked, and the next start records it.
 */
import type { Events, NavigationOrigin, ReaderLocation } from '../../../engine/src/protocol'
import { upsertReadingExposure, upsertReadingExposureUnit } from '../../db/database'
import { lemmatizeSection } from '../../dictionary/dictionaryClient'
import { watchAppState } from '../../platform/appState'
import { parkedRecords } from './parkedRecords'

interface SectionVisit {
  href: string
  enterTime: number
  enterOrigin: NavigationOrigin
}

/**
 * The text travels with the visit because the map that holds it is gone after a reload.
 */
type PendingExposure = SectionVisit & { text: string }

const EXPOSURE_MIN_DWELL_MS = 3000

const pendingExposures = parkedRecords<PendingExposure>('nre_dirty_')

/**
 * Records which words the user has read: page by page, or, as long as the reader page has reported
 * no single page, for whole chapters that the user stayed in.
 */
export function createExposureTracker(bookId: number) {
  const sectionTexts = new Map<string, string>()
  const seenUnits = new Set<string>()
  let current: SectionVisit | undefined

  function completedVisit(): PendingExposure | undefined {
    if (current?.enterOrigin !== 'user') return
    const text = sectionTexts.get(current.href)
    const hasStayed = Date.now() - current.enterTime >= EXPOSURE_MIN_DWELL_MS
    return text && hasStayed ? { ...current, text } : undefined
  }

  function flushCurrentSection(): void {
    const visit = completedVisit()
    current = undefined
    if (!visit) return
    // Coming back to this chapter counts again only after its text has been reported anew.
    sectionTexts.delete(visit.href)
    // Once units are reported, their words are already stored, and the whole chapter would count
    // them a second time.
    if (!seenUnits.size) void recordSection(bookId, visit)
  }

  function park(): void {
    const visit = completedVisit()
    if (visit) pendingExposures.save(bookId, visit)
  }

  return {
    handleRelocated({ chapterHref: href }: ReaderLocation, origin: NavigationOrigin): void {
      if (!href) return
      if (href !== current?.href) {
        flushCurrentSection()
        current = { href, enterTime: Date.now(), enterOrigin: origin }
      } else if (origin === 'user') {
        // A chapter reached by a jump starts to qualify with the first move inside it, and the
        // time since arrival counts: a jump at 0 s, a move at 2 s and leaving at 3 s is enough.
        current.enterOrigin = origin
      }
    },

    handleSectionText({ text, href }: Events['onSectionText']): void {
      if (text && href) sectionTexts.set(href, text)
    },

    async handleVisibleText({ text, href, unitKey }: Events['onVisibleText']): Promise<void> {
      if (!text || !unitKey || seenUnits.has(unitKey)) return
      // Marked before the wait, so that a repeated report meanwhile is ignored. A unit that fails
      // stays marked and is not tried again by this tracker.
      seenUnits.add(unitKey)
      try {
        const lemmas = await lemmatizeSection(text)
        await upsertReadingExposureUnit(bookId, href, unitKey, lemmas, Date.now())
      } catch (error) {
        console.error('[Exp] Visible unit lemmatize error:', error)
      }
    },

    /** Records what the last visit left behind; the returned function ends the tracking. */
    start(): () => void {
      const parked = pendingExposures.take(bookId)
      if (parked?.text) void recordSection(bookId, parked)
      const listening = new AbortController()
      document.addEventListener('freeze', park, listening)
      window.addEventListener('pagehide', park, listening)
      window.addEventListener('beforeunload', park, listening)
      watchAppState((isActive) => isActive || park(), listening.signal)
      return () => {
        listening.abort()
        flushCurrentSection()
      }
    },
  }
}

async function recordSection(bookId: number, visit: PendingExposure): Promise<void> {
  try {
    const lemmas = await lemmatizeSection(visit.text)
    await upsertReadingExposure(bookId, visit.href, lemmas, visit.enterTime, Date.now())
  } catch (error) {
    console.error('[Exp] Lemmatize error:', error)
  }
}
