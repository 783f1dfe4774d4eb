/** Takes a TXT payload through the real adapter, view and paginator, and checks every link. */
import { openBookFile } from '../../src/controller/bookFormats'
import { collapse, fake } from '../../src/epubcfi'
import type { EngineBook } from '../../src/shared/book'
import { makeTxtBook, TXT_PAYLOAD_MIME } from '../../src/txt'
import type { View } from '../../src/view'
import { isNear, listFractions, type Recorder, runChecks } from './checks'
import { adapterFixture, WORD } from './sampleBooks'
import {
  countTextNodes,
  findWordRange,
  haveSameStart,
  isRange,
  navigate,
  openView,
  resolveRange,
  startOffsetOf,
  waitForContent,
  withTimeout,
} from './viewDriver'

// The checks share one view, so order matters: the positions are taken in the first chapter before
// A10 leaves it. An exception ends the run, and `runChecks` stores it in `error`.
void runChecks('[TXT-ADAPTER]', async (record) => {
  const file = adapterFixture()
  await checkDispatch(record, file)
  const book = await makeTxtBook(file)
  const sizes = checkBook(record, book)

  const driven = await openView(book)
  const { view } = driven
  await withTimeout(view.goTo(0))
  // When no text comes, `doc` is undefined and is passed on all the same: the checks that need it
  // then record a failure instead of throwing.
  const doc = (await waitForContent(view))?.doc
  const injected = checkChapter(record, doc)
  const positions = checkPositions(record, view, doc)

  // The third title is the injected markup, so this jump also shows that such a title leaves the
  // link usable.
  const { index, timedOut } = await navigate(driven, () => view.goTo(book.toc?.[2]?.href ?? ''))
  record(
    'A10',
    '目录 href 跳转到第 3 章（含 XSS 标题也不影响）',
    index === 2,
    `section.current=${index}${timedOut ? '（TIMEOUT）' : ''}`,
  )
  // Three sections give four boundaries: the start of the book and the end of each section.
  const fractions = view.getSectionFractions().map(({ fraction }) => fraction)
  record(
    'A11',
    '进度分母生成（splitTOCHref + getTOCFragment 被吃到）',
    fractions.length === 4 && isNear(fractions.at(-1), 1),
    `fractions=${listFractions(fractions)}`,
  )
  // This is still the document of the first chapter, taken before the jump. Without one the count
  // is 0 and the check fails.
  const textNodes = countTextNodes(doc)
  record(
    'A12',
    '渲染文档含可遍历文本节点（染色/划词前置条件）',
    textNodes >= 3,
    `文本节点 ${textNodes} 个`,
  )
  return { sizes, ...positions, fractions, textNodes, ...injected, diag: {} }
})

/** Only its type tells a text payload from other files, so app and engine must agree on it. */
async function checkDispatch(record: Recorder, file: File): Promise<void> {
  // A rejected open becomes undefined, so it is recorded as a failed A00 and the later checks
  // still run.
  const book = await openBookFile(file).catch(() => undefined)
  const isDispatched = book?.sections[0]?.id === 'txt-0'
  record(
    'A00',
    'MIME 常量在 txt 与 book 分派判定中一致',
    TXT_PAYLOAD_MIME === 'application/x-nuvik-txt' && isDispatched,
    `txt 导出 = ${TXT_PAYLOAD_MIME}；book 含该字面量判定 = ${isDispatched}`,
  )
}

function checkBook(record: Recorder, book: EngineBook): number[] {
  const { sections, toc } = book
  const methods = [book.splitTOCHref, book.getTOCFragment, book.resolveHref, book.resolveCFI]
  record(
    'A01',
    'makeTxtBook 产出合规 book 对象（sections / toc / 必需方法齐备）',
    sections.length === 3 && toc?.length === 3 && methods.every((f) => typeof f === 'function'),
    `sections=${sections.length} toc=${toc?.length}`,
  )
  // A missing size counts as 0 and so fails the check below.
  const sizes = sections.map(({ size = 0 }) => size)
  record(
    'A02',
    'section.size 全部 > 0（progress 硬前提）',
    sizes.every((size) => size > 0),
    `sizes=[${sizes.join(', ')}]`,
  )
  return sizes
}

function checkChapter(record: Recorder, doc: Document | undefined) {
  const text = doc?.body.textContent ?? ''
  record(
    'A03',
    '章节渲染出来（含正文首句）',
    text.includes('Call me Ishmael.'),
    doc ? `${text.length} 字符` : '内容未就绪',
  )
  // The injected script would set 1 and the image's error handler 2, so the value tells which of
  // them ran; null means neither did.
  const pwned = Reflect.get(window, '__pwned') ?? null
  // With no document the counts are -1, so a chapter that did not load cannot pass as one without
  // such elements.
  const scriptTags = doc?.querySelectorAll('script').length ?? -1
  const imgTags = doc?.querySelectorAll('img').length ?? -1
  // The tag must be readable as text. Without this, a chapter that had simply dropped the markup
  // would pass too.
  const isLiteral = text.includes('<script>')
  record(
    'A04',
    '段落文本被转义：注入的 script/img 未生成真实元素',
    pwned === null && scriptTags === 0 && imgTags === 0 && isLiteral,
    `__pwned=${pwned} script元素=${scriptTags} img元素=${imgTags} 文本含字面量=${isLiteral}`,
  )
  return { scriptTags, imgTags, pwned }
}

function checkPositions(record: Recorder, view: View, doc: Document | undefined) {
  // The spine step is twice the chapter's place counted from one, so indexes 0, 1 and 2 give
  // `/6/2`, `/6/4` and `/6/6`.
  const bases = [0, 1, 2].map((index) => view.getCFI(index))
  record(
    'A05',
    '伪 CFI 基址自动生成 /6/{(i+1)*2}',
    bases.every((cfi, index) => cfi === fake.fromIndex(index)),
    `[${bases.join(' ')}]`,
  )
  // The selection lies in chapter 0, hence the step 2 in the expected prefix. If the word is not
  // found, undefined runs through the lines below and each check fails with its own detail.
  const selection = doc && findWordRange(doc, WORD)
  const selCfi = selection && view.getCFI(0, selection)
  record(
    'A06',
    '划词 getCFI 产出带 "!" 局部路径的伪 CFI',
    selCfi?.startsWith('epubcfi(/6/2!/') ?? false,
    selCfi ?? 'range 未找到',
  )
  const index = selCfi && view.resolveCFI(selCfi)?.index
  record('A07', 'resolveCFI（txt 自实现）还原正确章号', index === 0, `index=${index}`)

  // `resolveRange` answers with a message when it finds no range, so the result has to be narrowed
  // before its text is compared.
  const range = resolveRange(view, selCfi, doc)
  const rangeText = isRange(range) ? range.toString() : '(非 Range)'
  record('A08', '范围 CFI 的 anchor 还原出原词', rangeText === WORD, `还原="${rangeText}"`)

  // A bookmark keeps a point and not a range, so the collapsed CFI must lead to the node and
  // offset where the range starts.
  const pointCfi = selCfi && collapse(selCfi)
  const point = resolveRange(view, pointCfi, doc)
  record(
    'A09',
    '点 CFI（书签形态）落在与范围起点相同的位置',
    haveSameStart(point, range),
    `point=${pointCfi} offset=${startOffsetOf(point)} vs ${startOffsetOf(range)}`,
  )
  // Null in place of undefined keeps the keys when the result is turned into JSON.
  return { bases, selCfi: selCfi ?? null, pointCfi: pointCfi ?? null, rangeText }
}
