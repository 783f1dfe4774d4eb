/** Proves, character by character, that a card cannot be told from the column it was cloned from. */
import { forensic, geometry, reextract } from './alignProbes'
import { alignReport } from './alignReport'
import { measureAllColumns, type PageResult } from './measureClone'
import { showReport } from './report'
import { buildCard, prepare } from './stage'

const stage = await prepare()
const overlayButtons = buildControls()
let overlay: HTMLElement | undefined

Object.assign(window, {
  __forensic: () => forensic(stage),
  __reextract: () => reextract(stage),
  __geometry: () => geometry(stage),
})
runAll()

function buildControls(): HTMLButtonElement[] {
  const buttons = stage.ranges.map((_, page) => addButton(`叠加 P${page}`, () => showOverlay(page)))
  addButton('重新测量', runAll)
  return buttons
}

function addButton(label: string, onClick: () => void): HTMLButtonElement {
  const button = document.createElement('button')
  button.textContent = label
  button.addEventListener('click', onClick)
  return document.getElementById('controls')!.appendChild(button)
}

function runAll(): void {
  const results = measureAllColumns(stage)
  showReport(alignReport(stage, results))
  showOverlay(worstPage(results))
  console.log('[align] report', JSON.stringify(results))
  Object.assign(window, { __alignReport: () => results })
}

function worstPage(results: PageResult[]): number {
  const deviations = results.map((page) =>
    'error' in page ? -1 : Math.abs(page.maxDx) + Math.abs(page.maxDy),
  )
  return deviations.indexOf(Math.max(...deviations))
}

/** Lays a red card over its column: any black that shows is a mismatch. */
function showOverlay(page: number): void {
  const { root, geo, ranges } = stage
  const range = ranges[page]
  if (!range) return
  overlay?.remove()
  // The scroll area ends without the right padding, so the last column can fall short of its slot.
  const scrollLeft = Math.min(page * geo.step, root.scrollWidth - root.clientWidth)
  root.scrollLeft = scrollLeft
  const left = geo.contentLeft + page * geo.step - scrollLeft
  overlay = buildCard(stage, range, { left, zIndex: 10 })
  for (const element of overlay.querySelectorAll<HTMLElement>('*')) {
    element.style.setProperty('color', 'red', 'important')
  }
  for (const [index, button] of overlayButtons.entries()) {
    button.setAttribute('aria-pressed', String(index === page))
  }
}
