import { getExposureInfo, getSectionText } from '../controller/shownText'
import { onRelocation } from '../marks/chapterHooks'
import { wait } from '../paginator/animation'
import type { ReaderLocation } from '../protocol'
import { reply } from './app'

const CHAPTER_DELAY_MS = 2000
const CHAPTER_RETRIES = 3
const CHAPTER_RETRY_MS = 250
/** Covers and picture pages have hardly any text. */
const CHAPTER_MIN_CHARS = 50
/** Only a page that the reader rests on has been read. */
const REST_MS = 500
const PAGE_MIN_CHARS = 20

/** What the app counts as read is sent once: a chapter, or as soon as there are any, single pages. */
const sentChapters = new Set<string>()
const sentPages = new Set<string>()
let current: { href?: string; index?: number; cfi?: string } = {}
let restTimer: ReturnType<typeof setTimeout> | undefined

export function followReading({ chapterHref, sectionIndex, cfi }: ReaderLocation): void {
  const before = current
  const href = chapterHref || undefined
  const isNewIndex =
    sectionIndex !== undefined && before.index !== undefined && sectionIndex !== before.index
  const chapterChanged = isNewIndex || (href !== undefined && href !== before.href)
  current = { href: href ?? before.href, index: sectionIndex ?? before.index, cfi }

  if (chapterChanged) void reportChapter({ href, index: sectionIndex })
  clearTimeout(restTimer)
  restTimer = setTimeout(reportPage, REST_MS)
  onRelocation({ chapterChanged, hasMoved: cfi !== before.cfi })
}

/** Answers the app's question for the text of the current chapter. */
export function sendSectionText(): void {
  reply('onSectionText', { text: getSectionText(current.index), href: current.href ?? '' })
}

async function reportChapter({ href = '', index }: typeof current): Promise<void> {
  const key = `${index ?? '?'}::${href}`
  const chapter = current
  const isCurrent = () => current.index === chapter.index && current.href === chapter.href
  if (sentChapters.has(key)) return
  await wait(CHAPTER_DELAY_MS)
  for (let attempt = 0; attempt <= CHAPTER_RETRIES; attempt++) {
    // The text on screen would be recorded under the chapter that has been left.
    if (sentPages.size || !isCurrent()) return
    const text = getSectionText(index)
    if (text.length > CHAPTER_MIN_CHARS) {
      sentChapters.add(key)
      reply('onSectionText', { text, href })
      return
    }
    await wait(CHAPTER_RETRY_MS)
  }
}

function reportPage(): void {
  const page = getExposureInfo()
  if (!page?.startCfi || page.text.length < PAGE_MIN_CHARS) return
  const { text, sectionIndex, startCfi } = page
  const unitKey = `${sectionIndex}::${startCfi}`
  if (sentPages.has(unitKey)) return
  sentPages.add(unitKey)
  reply('onVisibleText', { text, href: current.href ?? '', sectionIndex, startCfi, unitKey })
}
