/*
 * Turns the results of measureAllColumns into report lines: a headline, the theoretical and
 * measured geometry, then a block for each page. Two standards apply. The headline asks only that
 * no compared character is over tolerance and that the text matches. The verdict of a page also
 * asks that its whole range lies inside the column window. So the headline can pass above a
 * failing page, and the closing hint follows the stricter standard.
 */
import type { MeasuredPage, PageResult } from './measureClone'
import { marked, type ReportLine, verdict } from './report'
import { COL_W_FLOAT, GAP, STEP, type Stage } from './stage'

export function alignReport({ geo }: Stage, results: PageResult[]): ReportLine[] {
  const isAligned = results.every((page) => !('error' in page) && matchesColumn(page))
  const allPass = results.every((page) => !('error' in page) && passes(page))
  return [
    [verdict(isAligned, '✓ 全部页面像素级对齐', '✗ 存在超差')],
    [
      `几何: 理论 gap=${GAP.toFixed(2)} 列宽=${COL_W_FLOAT.toFixed(2)} 步长=${STEP.toFixed(2)} | `,
      `实测 内容左缘=${geo.contentLeft.toFixed(3)} 列宽=${geo.colW.toFixed(3)} 步长=${geo.step.toFixed(4)}`,
    ],
    ...results.flatMap(fmtPage),
    allPass ? [] : [marked('hint', '提示：仅允许改克隆侧（column-clone），不得改真实列渲染。')],
  ]
}

/**
 * `over` counts compared pairs only, so a character that the card lacks shows in `streamMatch`
 * alone.
 */
function matchesColumn({ over, streamMatch }: MeasuredPage): boolean {
  return over === 0 && streamMatch
}

function passes(page: MeasuredPage): boolean {
  return matchesColumn(page) && page.outOfWin === 0
}

function fmtPage(result: PageResult): ReportLine[] {
  const label = `P${result.page}: `
  // An error entry carries no measurements, so it has to leave before any field is read.
  if ('error' in result) return [[label, marked('fail', result.error)]]
  const lines: ReportLine[] = [
    [
      label,
      verdict(passes(result), '通过', '超差'),
      ` 字符=${result.compared} maxDx=${result.maxDx} maxDy=${result.maxDy}`,
      ` avg=${result.avgAbsDx}/${result.avgAbsDy} 超差数=${result.over} 流匹配=`,
      result.streamMatch ? '✓' : marked('fail', '✗'),
      ` ${fmtDetails(result)}`,
    ],
  ]
  const head = result.head8.map(({ ch, srcOff, src, cl }) => `${ch}@${srcOff}(src ${src} cl ${cl})`)
  // `worst` arrives sorted, largest deviation first, and holds up to 12 entries; the first six are
  // printed.
  const worst = result.worst
    .slice(0, 6)
    .map(
      ({ context, edge, srcOff, dx, dy, ch, cl }) =>
        `"${context}"@${edge}(${srcOff}) Δx=${dx} Δy=${dy} ch='${ch}' cl(${cl})`,
    )
  if (head.length) lines.push([`   首8字符: ${head.join(' ')}`])
  if (worst.length) lines.push([`   最差: ${worst.join(' | ')}`])
  return lines
}

function fmtDetails(page: MeasuredPage): string {
  // The fallbacks use `??` because offset 0 is a real value: a window that starts the chapter
  // prints 0, an empty one "-".
  const { win, first, firstBlock: block, ySpan, boundary } = page
  const { start, end } = page.rangeBounds
  return [
    `落窗外=${page.outOfWin}`,
    `S/E=${page.S}/${page.E}`,
    `窗口实际=${win.min ?? '-'}..${win.max ?? '-'}(${win.count})`,
    `锚定=${page.anchor ? JSON.stringify(page.anchor) : '-'}`,
    `Range端点=[${start.container}@${start.offset} → ${end.container}@${end.offset}]`,
    `首字符D=${first ? `(${first.dx},${first.dy})` : '-'}`,
    `首块=${block ? `${block.tag}/mt=${block.marginTop}/ti=${block.indent}` : '-'}`,
    `y跨度 src=${ySpan.src ?? '-'} cl=${ySpan.cl ?? '-'}`,
    `dy分布[${page.dyTop}]`,
    `边界${boundary.start} → ${boundary.end}`,
  ].join(' ')
}
