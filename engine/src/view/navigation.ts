import { fake, fromRange, isCFI, joinIndir } from '../epubcfi'
import { findInNote } from '../footnotes/loneNote'
import type { Anchor, MaybePromise, NavigationTarget, TocItem } from '../shared/book'
import { resolveFakeSpineCFI } from '../shared/fakeSpineCfi'
import type { ViewTarget } from './history'
import type { Reading } from './reading'

type Resolved = NavigationTarget | undefined

/** Finds where a target lies; nothing, after a log line, when it names no place in the book. */
export function resolveNavigation(reading: Reading, target: ViewTarget): MaybePromise<Resolved> {
  const fail = (error: unknown): undefined => {
    console.error(error)
    console.error(`Could not resolve target ${nameOf(target)}`)
  }
  try {
    const resolved = lookUp(reading, target)
    return resolved instanceof Promise
      ? resolved.then((answer) => insideBook(reading, answer)).catch(fail)
      : insideBook(reading, resolved)
  } catch (error) {
    return fail(error)
  }
}

function lookUp(
  reading: Reading,
  target: ViewTarget,
): MaybePromise<NavigationTarget | null | undefined> {
  if (typeof target === 'number') return { index: target }
  if (typeof target === 'object') {
    const [index, anchor] = reading.progress!.sections.getSection(target.fraction)
    return { index, anchor }
  }
  return isCFI.test(target) ? resolveCFI(reading, target) : reading.book.resolveHref(target)
}

/** A position can name a section that the book does not have (any more). */
function insideBook({ book }: Reading, target: NavigationTarget | null | undefined): Resolved {
  return target && book.sections[target.index] ? target : undefined
}

export function resolveCFI({ book }: Reading, cfi: string): NavigationTarget | null | undefined {
  const target = book.resolveCFI
    ? book.resolveCFI(cfi)
    : resolveFakeSpineCFI(cfi, book.sections.length)
  // The CFI of a whole section, as drawings and fixed pages report it, names no place inside.
  return target && !cfi.includes('!') ? { index: target.index } : target
}

/** The CFI of a range in a section, or of the section itself. */
export function getCFI({ book }: Reading, index: number, range?: Range | null): string {
  const section = book.sections[index]?.cfi ?? fake.fromIndex(index)
  return range ? joinIndir(section, fromRange(range)) : section
}

/** Opens the book at a saved position, or else where its text begins. */
export async function restorePosition(
  reading: Reading,
  { lastLocation, showTextStart }: { lastLocation?: ViewTarget | null; showTextStart?: boolean },
): Promise<void> {
  const { renderer, history } = reading
  const target = lastLocation == null ? undefined : await resolveNavigation(reading, lastLocation)
  if (target) {
    try {
      await renderer.goTo(target)
      history.pushState(lastLocation!)
      return
    } catch (error) {
      console.error(error)
      console.error(`Could not init to ${nameOf(lastLocation!)}`)
    }
    if (await goToSectionStart(reading, target)) history.pushState(lastLocation!)
    else await showFirstReadable(reading, 0)
  } else if (showTextStart) await goToTextStart(reading)
  else await showFirstReadable(reading, firstLinear(reading))
}

/** One damaged chapter must not leave the reader before an empty page. */
async function showFirstReadable(reading: Reading, start: number): Promise<void> {
  const { book, history, renderer } = reading
  const others = book.sections.flatMap(({ linear }, index) =>
    linear === 'no' || index === start ? [] : [index],
  )
  history.pushState(start)
  let failure: unknown
  for (const index of [start, ...others]) {
    try {
      await renderer.goTo({ index, anchor: 0 })
      if (index !== start) history.replaceState(index)
      return
    } catch (error) {
      failure ??= error
      console.error(`Could not go to chapter ${index}`, error)
    }
  }
  throw failure
}

function firstLinear({ book }: Reading): number {
  return Math.max(
    book.sections.findIndex(({ linear }) => linear !== 'no'),
    0,
  )
}

export function goToTextStart(reading: Reading): Promise<Resolved> {
  const start = reading.book.landmarks?.find(
    ({ type, href }) => href && (type.includes('bodymatter') || type.includes('text')),
  )
  return goTo(reading, start?.href ?? firstLinear(reading))
}

export async function goTo(reading: Reading, target: ViewTarget): Promise<Resolved> {
  const resolved = await resolveNavigation(reading, target)
  if (!resolved) return undefined
  try {
    await reading.renderer.goTo(resolved)
  } catch (error) {
    console.error(error)
    console.error(`Could not go to ${nameOf(target)}`)
    if (!(await goToSectionStart(reading, resolved))) return undefined
  }
  remember(reading, resolved.index, target)
  return resolved
}

/** The renderer ignores a jump while a page turns, and gives up one when another follows. */
function remember({ renderer, history }: Reading, section: number, target: ViewTarget): void {
  if (renderer.getContents().some(({ index }) => index === section)) history.pushState(target)
}

/** The second try when the place within a section cannot be shown. */
async function goToSectionStart(
  { renderer }: Reading,
  { index, anchor }: NavigationTarget,
): Promise<boolean> {
  if (anchor === undefined) return false
  try {
    await renderer.goTo({ index })
    return true
  } catch (error) {
    console.error(error)
    console.error(`Could not go to chapter ${index}`)
    return false
  }
}

export async function goToFraction(reading: Reading, fraction: number): Promise<void> {
  const [index, anchor] = reading.progress!.sections.getSection(fraction)
  await reading.renderer.goTo({ index, anchor })
  remember(reading, index, { fraction })
}

export async function select(reading: Reading, target: ViewTarget): Promise<void> {
  try {
    const resolved = await resolveNavigation(reading, target)
    if (!resolved) return
    await reading.renderer.goTo({ ...resolved, select: true })
    remember(reading, resolved.index, target)
  } catch (error) {
    console.error(error)
    console.error(`Could not go to ${nameOf(target)}`)
  }
}

/** Follows the history without adding to it. */
export async function showHistoryState(reading: Reading, state: ViewTarget): Promise<void> {
  const target = await resolveNavigation(reading, state)
  if (target) await reading.renderer.goTo(target)
}

/** The contents entry that covers a target. */
export async function getTOCItemOf(
  reading: Reading,
  target: ViewTarget,
): Promise<TocItem | null | undefined> {
  try {
    const resolved = await resolveNavigation(reading, target)
    if (!resolved) return undefined
    const { index, anchor } = resolved
    const doc = await reading.book.sections[index]!.createDocument!()
    const range = findPlace(doc, anchor)
    return reading.progress?.toc.getProgress(index, range)
  } catch (error) {
    console.error(error)
    console.error(`Could not get ${nameOf(target)}`)
    return undefined
  }
}

/** The place that an anchor names in a document, as a range; nothing for a mere fraction. */
export function findPlace(doc: Document, anchor: NavigationTarget['anchor']): Range | undefined {
  return findInNote(doc, (chapter) =>
    rangeOf(chapter, typeof anchor === 'function' ? anchor(chapter) : anchor),
  )
}

function rangeOf(doc: Document, anchor: Anchor | null | undefined): Range | undefined {
  if (typeof anchor !== 'object' || anchor === null) return undefined
  if ('startContainer' in anchor) return anchor
  const range = doc.createRange()
  range.selectNodeContents(anchor)
  return range
}

function nameOf(target: ViewTarget): string {
  return typeof target === 'object' ? JSON.stringify(target) : String(target)
}
