import { textWithBlockBreaks } from '../shared/text/blockBreaks'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import type { ViewTarget } from '../view'
import { page, shownChapters } from './page'

/** The text of a chapter on screen: the one asked for, else the one being read, else any with text. */
export function getSectionText(sectionIndex?: number): string {
  const chapters = shownChapters()
  const current = page.view?.lastLocation?.range?.startContainer.ownerDocument
  const chapter =
    chapters.find(({ index }) => index !== undefined && index === sectionIndex) ??
    chapters.find(({ doc }) => doc === current) ??
    chapters.find(({ doc }) => textOf(doc).trim())
  return chapter ? textOf(chapter.doc) : ''
}

function textOf({ body }: Document): string {
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text has not been read.
  return withoutSoftHyphens(body?.innerText || body?.textContent || '')
}

interface ExposureInfo {
  text: string
  startCfi: string
  sectionIndex: number
}

/** The text that is on screen now; null when that cannot be told. */
export function getExposureInfo(): ExposureInfo | null {
  const { view } = page
  const shown = view?.renderer.getExposureRange?.()
  if (!view || !shown) return null
  const { range, index } = shown
  return {
    text: textWithBlockBreaks(range.cloneContents()).trim(),
    startCfi: view.getCFI(index, range),
    sectionIndex: index,
  }
}

export function getChapterContent(): string {
  return withoutSoftHyphens(page.chapter?.doc.body?.textContent ?? '')
}

/** The text of any section, whether it is on screen or not. */
export async function getChapterContentByHref(
  target: ViewTarget | null | undefined,
  { maxChars }: { maxChars?: unknown } = {},
): Promise<string> {
  const { view } = page
  if (!view || target === null || target === undefined || target === '') return ''
  const place = await view.resolveNavigation(target)
  const doc = place && (await view.book?.sections[place.index]?.createDocument?.())
  const text = withoutSoftHyphens(doc?.body?.textContent ?? '')
  const limit = Math.floor(Number(maxChars))
  return limit > 0 && Number.isFinite(limit) ? text.slice(0, limit) : text
}

/** The text that leads up to the reader's place, whole elements and at least `count` characters. */
export function getPreviousContent(count = 2000): string {
  let node: Node | null = page.view?.lastLocation?.range?.endContainer.parentElement ?? null
  let text = ''
  while (node && text.length < count) {
    text = withoutSoftHyphens(node.textContent ?? '') + text
    node = node.previousSibling
  }
  return text
}
