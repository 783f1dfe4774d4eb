/** Checks that a bare book object is enough for the view, the paginator, progress and positions. */
import { collapse, fake, parse, toRange } from '../../src/epubcfi'
import type { View } from '../../src/view'
import { isNear, listFractions, type Recorder, runChecks } from './checks'
import { makeBareBook, WORD } from './sampleBooks'
import {
  type Arrival,
  countTextNodes,
  type DrivenView,
  findWordRange,
  haveSameStart,
  inSameContainer,
  NAVIGATION_TIMEOUT_MS,
  navigate,
  openView,
  resolveRange,
  startOffsetOf,
  waitForContent,
  withTimeout,
} from './viewDriver'

/**
 * Added to details only. Whether a check passes depends on where the view ended, not on whether
 * the promise settled in time.
 */
const TIMEOUT_NOTE = `TIMEOUT ${NAVIGATION_TIMEOUT_MS}ms`

// The steps build on each other: the first chapter's document is needed for the selection, the
// selection gives the point CFI, and the jumps use that CFI to come back. All share one view, so a
// step that navigates changes where the next one starts.
void runChecks('[TXT-VERIFY]', async (record) => {
  const book = makeBareBook()
  const sizes = book.sections.map(({ size = 0 }) => size)
  // First, because with sizes of 0 the progress checks would compare values that are no numbers.
  record(
    'A12',
    'section.size 全部 > 0（SectionProgress 硬前提）',
    sizes.every((size) => size > 0),
    `sizes=[${sizes.join(', ')}]`,
  )
  const driven = await openView(book)
  const { view } = driven
  const { doc, firstIndex, diag } = await checkFirstChapter(record, driven)
  const bases = checkBases(record, view, sizes.length)
  const positions = checkSelection(record, view, doc, firstIndex)
  const cfiDiag = describeCfis(doc, positions)
  const fractions = checkFractions(record, view, sizes.length)
  // Has to follow `checkSelection`, which makes the point CFI, and leaves the view in the first
  // chapter again if all goes well.
  await checkJumps(record, driven, positions.pointCfi, firstIndex)
  const sizeFractions = await checkMiddle(record, driven, sizes)

  // The document was taken before the jumps, so this counts the first chapter: a heading and 12
  // paragraphs in the sample, well over the limit of 3.
  const textNodes = countTextNodes(doc)
  record(
    'A11',
    '渲染文档含可遍历文本节点（分级染色/划词前置条件）',
    textNodes >= 3,
    `文本节点 ${textNodes} 个`,
  )
  return {
    chapterCount: sizes.length,
    sizes,
    bases,
    firstIndex,
    ...positions,
    fractions,
    sizeFractions,
    textNodes,
    loadEvents: driven.loadEvents,
    lastRelocateCfi: driven.relocations.at(-1)?.cfi ?? null,
    diag: { ...diag, ...cfiDiag },
  }
})

async function checkFirstChapter(record: Recorder, driven: DrivenView) {
  const { view } = driven
  // Taken before the first navigation, so that it can be compared with `afterWait` when a chapter
  // does not appear.
  const afterOpen = snapshotDiag(view)
  record(
    'A01',
    'view.open 成功且使用 tessary-paginator（可回流渲染器）',
    view.renderer.localName === 'tessary-paginator',
    view.renderer.tagName,
  )
  const goTo0 = (await withTimeout(view.goTo(0))) ? 'resolved' : TIMEOUT_NOTE
  // Gives whatever lays itself out on a resize another occasion to do so, although the window
  // keeps its size.
  window.dispatchEvent(new Event('resize'))
  // Without content the index falls back to 0 and `doc` stays undefined, so the later checks fail
  // one by one instead of throwing here.
  const { doc, index: firstIndex = 0 } = (await waitForContent(view)) ?? {}
  const afterWait = snapshotDiag(view)
  const { loadEvents } = driven
  const text = doc?.body.textContent ?? ''
  record(
    'A02',
    '首章正文渲染出来（含 Ishmael）',
    text.includes(WORD),
    doc
      ? `index=${firstIndex}, ${text.length} 字符`
      : `内容未就绪；goTo(0)=${goTo0}, load事件=${loadEvents}, renderer=${JSON.stringify(afterWait.rendererRect)}, iframes=${afterWait.iframes}`,
  )
  return { doc, firstIndex, diag: { afterOpen, goTo0, afterWait, loadEvents } }
}

function checkBases(record: Recorder, view: View, length: number): string[] {
  // Without a range `getCFI` gives the base of a chapter, which must equal what `fake` makes from
  // the index alone, since these sections bring no CFI of their own.
  const bases = Array.from({ length }, (_, index) => view.getCFI(index))
  const expected = bases.map((_, index) => fake.fromIndex(index))
  record(
    'A03',
    '伪 CFI 基址由 CFI.fake.fromIndex 自动生成',
    bases.every((cfi, index) => cfi === expected[index]),
    `实际=[${bases.join(' ')}] 期望=[${expected.join(' ')}]`,
  )
  return bases
}

/**
 * The expected prefix follows from the index: chapter 0 needs `epubcfi(/6/2!/` and chapter 2 would
 * need `epubcfi(/6/6!/`. A missing or empty CFI fails the check.
 */
function checkSelection(record: Recorder, view: View, doc: Document | undefined, index: number) {
  const selection = doc && findWordRange(doc, WORD)
  const selCfi = selection && view.getCFI(index, selection)
  record(
    'A04',
    '划词 getCFI 产出带 "!" 局部路径的伪 CFI',
    selCfi?.startsWith(`epubcfi(/6/${(index + 1) * 2}!/`) ?? false,
    selection ? selCfi || 'getCFI 返回空' : '前置失败：未能在渲染文档中定位到目标词（A02 未通过）',
  )
  // Undefined becomes null, so that a failed lookup still shows up in the JSON of the result.
  const resolvedIndex = (selCfi ? view.resolveCFI(selCfi)?.index : null) ?? null
  record(
    'A05',
    'resolveCFI 还原出正确章节号（fake.toIndex 回程）',
    resolvedIndex === index,
    `index=${resolvedIndex} 期望=${index}`,
  )
  const range = resolveRange(view, selCfi, doc)
  // Works for both outcomes: a range gives its text, and a message from `resolveRange` gives
  // itself, so the reason for a failure lands in the detail and in `meta`.
  const rangeAnchorText = range.toString()
  record(
    'A06',
    '范围 CFI 的 anchor 还原出同一段文字（高亮/摘录回画）',
    rangeAnchorText === WORD,
    `selCfi=${selCfi} 还原="${rangeAnchorText}" 期望="${WORD}"`,
  )
  const pointCfi = selCfi && collapse(selCfi)
  // In the sample the word follows `Call me `, so point and range should both start at offset 8 of
  // the same text node. The offset alone would not do, as another paragraph has an offset 8 too.
  const point = resolveRange(view, pointCfi, doc)
  const pointAnchorOffset = startOffsetOf(point)
  const rangeAnchorOffset = startOffsetOf(range)
  record(
    'A06b',
    '点 CFI（书签形态）落在与范围起点相同的位置（可精确回跳）',
    haveSameStart(point, range),
    typeof point === 'string' && point.startsWith('抛错')
      ? point
      : `pointCfi=${pointCfi} 折叠点 offset=${pointAnchorOffset ?? '?'} 范围起点 offset=${rangeAnchorOffset ?? '?'} 同容器=${inSameContainer(point, range)}`,
  )
  return {
    selCfi: selCfi ?? null,
    pointCfi: pointCfi ?? null,
    resolvedIndex,
    rangeAnchorText,
    pointAnchorOffset,
    rangeAnchorOffset,
  }
}

/**
 * Three chapters need four boundaries from 0 to 1, none lower than the one before. Even steps,
 * here 0, 0.3333, 0.6667 and 1, are refused, because they would mean that the unequal lengths had
 * no effect.
 */
function checkFractions(record: Recorder, view: View, chapters: number): number[] {
  const fractions = view.getSectionFractions().map(({ fraction }) => fraction)
  const spansBook = isNear(fractions[0], 0) && isNear(fractions.at(-1), 1)
  const neverFalls = fractions.every((fraction, i) => fraction >= (fractions[i - 1] ?? 0))
  const isUniform = fractions.every((fraction, i) => isNear(fraction, i / chapters))
  record(
    'A09',
    '进度分母生成（#sectionProgress 已创建，n+1 项、单调、0→1、非均分）',
    fractions.length === chapters + 1 && spansBook && neverFalls && !isUniform,
    `页估算分母=${listFractions(fractions)}（共 ${fractions.length} 项，n+1=${chapters + 1}）`,
  )
  return fractions
}

async function checkJumps(
  record: Recorder,
  driven: DrivenView,
  pointCfi: string | null,
  firstIndex: number,
): Promise<void> {
  const { view } = driven
  const whereTo = ({ cfi, timedOut }: Arrival) =>
    `cfi=${cfi ?? '无'}${timedOut ? `，goTo ${TIMEOUT_NOTE}` : ''}`

  // The jump away comes first. Without it the view would already be in the chapter to which A08
  // returns, and A08 would prove nothing.
  const third = await navigate(driven, () => view.goTo(view.book?.toc?.[2]?.href ?? ''))
  record(
    'A07',
    '目录 href 跳转到第 3 章',
    third.index === 2,
    `section.current=${third.index} ${whereTo(third)}`,
  )
  // Without a point CFI there is no jump, `back` stays undefined and the check fails.
  const back = pointCfi ? await navigate(driven, () => view.goTo(pointCfi)) : undefined
  record(
    'A08',
    '按点 CFI 跳回原章（书签/进度恢复路径）',
    back?.index === firstIndex,
    `section.current=${back?.index} 期望=${firstIndex} ${back ? whereTo(back) : '无 pointCfi'}`,
  )
}

/** The view reports fractions by estimated pages but jumps by size, so sizes give the expectation. */
async function checkMiddle(record: Recorder, driven: DrivenView, sizes: number[]) {
  // Gives the sum of the first `end` sizes; over the total it is the place where a chapter ends.
  // The sample gives about 0, 0.16, 0.37 and 1.
  const sumUpTo = (end: number) => sizes.slice(0, end).reduce((sum, size) => sum + size, 0)
  const sizeFractions = [0, ...sizes.map((_, i) => sumUpTo(i + 1) / sumUpTo(sizes.length))]
  // Takes the first boundary beyond the middle and steps back to the chapter that ends there:
  // above, 1 stands at position 3, so chapter 2 is expected, where even steps would give chapter
  // 1. A boundary at 0.5 itself is passed over, so two equal chapters would give the second.
  // `Math.max` keeps the result at 0 if no boundary is found.
  const expected = Math.max(0, sizeFractions.findIndex((end) => end > 0.5 + Number.EPSILON) - 1)
  const { index, timedOut } = await navigate(driven, () => driven.view.goToFraction(0.5))
  const note = timedOut ? `，goToFraction ${TIMEOUT_NOTE}` : ''
  record(
    'A10',
    'goToFraction(0.5) 落到 size 分表所指的章',
    index === expected,
    `section.current=${index} 期望=${expected}（size分表=${listFractions(sizeFractions)}）${note}`,
  )
  return sizeFractions
}

/**
 * For diagnosis only: these values go into `meta` and decide no check.
 */
function describeCfis(
  doc: Document | undefined,
  { selCfi, pointCfi }: Record<'selCfi' | 'pointCfi', string | null>,
) {
  return {
    unstrippedAnchor: doc && selCfi ? describeUnstripped(doc, selCfi) : null,
    parsedRange: selCfi && JSON.stringify(parse(selCfi)),
    parsedPoint: pointCfi && JSON.stringify(parse(pointCfi)),
  }
}

/** What the CFI gives with its spine step left in, which has no node in the chapter. */
function describeUnstripped(doc: Document, cfi: string): string {
  // An exception is an answer here as well. Caught, it becomes part of the report instead of
  // ending the run.
  try {
    const range = toRange(doc, parse(cfi))
    return range ? `Range:"${range}"` : 'null'
  } catch (error) {
    return `抛错: ${(error as Error).message}`
  }
}

function snapshotDiag(view: View) {
  const { renderer } = view
  // `shadowRoot` is null for an element without an open shadow tree; the counts are then taken
  // from its ordinary children.
  const root = renderer.shadowRoot ?? renderer
  return {
    rendererTag: renderer.tagName,
    rendererRect: sizeOf(renderer),
    viewRect: sizeOf(view),
    iframes: root.querySelectorAll('iframe').length,
    shadowChildren: root.children.length,
    contentsLen: renderer.getContents().length,
  }
}

function sizeOf(element: Element) {
  // A size of 0 by 0 in the report points to an element that has no layout, which would explain a
  // chapter that does not show.
  const { width, height } = element.getBoundingClientRect()
  return { w: Math.round(width), h: Math.round(height) }
}
