/** Measures whether a transform of the root can stand in for a scroll of one page during a gesture. */
import { marked, type ReportLine, showReport, verdict } from './report'
import { prepare } from './stage'
import { setupIframeTouchExperiment, setupTouchPad } from './touchExperiments'
import { type ProbeResults, runProbe, type SnapshotDiff } from './trackProbe'

/**
 * The key for reading the report, printed as its last line. The touchcancel part is not among the
 * probes: it needs a finger on the pad, whose events go to `__touchLog`.
 */
const CONCLUSION =
  '结论口径：T2 等价 + T3a dxChar=0（或仅差 -STEP 且可补偿）+ T4 无跳变 → html 直改路线可行；touchcancel 须真机拖 #touchpad 验证（__touchLog）。'

// The pad belongs to the outer page, so it can be set up before the frame is written and works
// while the sample loads.
setupTouchPad(document.getElementById('touchpad')!)
const stage = await prepare()
setupIframeTouchExperiment(stage)

/**
 * Logged ahead of the probes, so the column count and geometry are there even if a probe throws.
 */
const nulls = stage.ranges.filter((range) => !range).length
console.log(
  `[probe] ranges.length = ${stage.ranges.length} nulls = ${nulls} geo = ${JSON.stringify(stage.geo)}`,
)
try {
  const results = await runProbe(stage)
  showReport(probeReport(results))
  // Set only after the report is shown; `__probeDone` stays unset when a probe fails.
  Object.assign(window, { __probeResults: () => results, __probeDone: true })
} catch (error) {
  console.error('[probe] STACK', (error as Error).stack)
  // Thrown again so that the module itself fails and the error is not swallowed by the log.
  throw error
}

function probeReport(results: ProbeResults): ReportLine[] {
  const {
    geo,
    T2_htmlTransform: transform,
    T3a_dragExistingClone: drag,
    T3b_buildUnderTransform: late,
    T4_swapSameTask: swap,
    T6_restore: restore,
  } = results
  // An empty line array prints a blank line. T3a has no failing mark, since a card that is dragged
  // along can still be compensated. T4 passes only if the swap moves nothing and its end position
  // also agrees with the scroll reference. Characters missing on one side affect the T2 verdict
  // only through `onlyB`; elsewhere they are just printed.
  return [
    [
      `几何: 实测 内容左缘=${geo.contentLeft} 列宽=${geo.colW} 步长=${geo.step}`,
      ` 页数=${results.pages} (${results.elapsedMs}ms)`,
    ],
    [`基线/参考快照字符数: ${results.baseline.chars} / ${results.scrollRef.chars}`],
    [],
    [
      'T2 html transform vs scrollLeft: ',
      verdict(transform.over === 0 && transform.onlyB === 0, '等价', '不等价'),
      ` ${fmtDiff(transform)}`,
    ],
    [`   deRectLeft=${transform.deRectLeft} scrollLeft回读=${transform.scrollLeftReadback}`],
    [
      'T3a 已建克隆卡被拖动: dxChar=',
      marked(drag.dxChar === 0 ? 'pass' : 'hint', String(drag.dxChar)),
      ` dxCard=${drag.dxCard}（${drag.expect}）`,
    ],
    [
      `T3b transform 生效时新建: firstCharX=${late.firstCharX}`,
      ` dxVsBase0=${late.dxVsBase0} cardLeft=${late.cardLeft}`,
    ],
    [
      'T4 结算同帧切换: ',
      verdict(swap.over === 0 && swap.postVsScrollRef.over === 0, '无跳变', '有跳变'),
      ` 切换前后 ${fmtDiff(swap)}`,
    ],
    [`   postVsScrollRef ${fmtDiff(swap.postVsScrollRef)}`],
    [`T4 rAF 后漂移: ${fmtDiff(results.T4_rafCheck)}`],
    [
      `T7 生产序列复刻: 顶卡净位移=${results.T7_topCompensated.dxNet}px（应≈0）`,
      ` | 真实底页 ${fmtDiff(results.T7_realBottom)} | 结算后 ${fmtDiff(results.T7_commit)}`,
    ],
    [`T5 body transform（参考）: ${fmtDiff(results.T5_bodyTransform)}`],
    [
      'T6 复原 vs 基线: ',
      verdict(restore.over === 0, '精确复原', '有残差'),
      ` ${fmtDiff(restore)}`,
    ],
    [],
    [marked('hint', CONCLUSION)],
  ]
}

/**
 * A and B are the first and second argument of `diffMaps`. For the T4 swap, A is the state after
 * the switch and B the one before.
 */
function fmtDiff({ maxDx, maxDy, over, onlyA, onlyB }: SnapshotDiff): string {
  return `maxDx=${maxDx} maxDy=${maxDy} 超差=${over} 仅A=${onlyA} 仅B=${onlyB}`
}
