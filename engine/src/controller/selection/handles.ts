import { getDirection } from '../../paginator/chapter/direction'
import type { ScreenPoint } from '../../protocol'
import { addStyleOnce } from '../../shared/chapterRoot'
import { visibleRects } from './sentenceFragment'

export type SelectionEnd = 'start' | 'end'
export type Handles = Record<SelectionEnd, Handle>

/** What is seen of a handle, and the larger place around it that takes the touches. */
interface Handle {
  visual: HTMLElement
  catcher: HTMLElement
}

const HANDLE_COLOR = '#5B8DEF'
const HANDLE_SIZE = 44
const CATCHER_SIZE = 56
/** How far above the lower edge of its line the tip of a handle lies. */
const RISE = 4
/** Half the side of the square that belongs to a handle; the app leaves holes of this size for them. */
const GRAB_RADIUS = 40
const SLIDE_MS = 120

const STYLE_ID = 'nuvik-handle-style'
const STYLE = `
.nuvik-handle, .nuvik-catcher {
  position: absolute !important;
  display: block !important;
  margin: 0 !important;
  padding: 0 !important;
  background: transparent !important;
  -webkit-tap-highlight-color: transparent;
}
.nuvik-handle {
  width: ${HANDLE_SIZE}px;
  height: ${HANDLE_SIZE}px;
  z-index: 2147483647;
  pointer-events: none;
}
.nuvik-handle::before {
  content: '';
  position: absolute;
  left: ${(HANDLE_SIZE - 24) / 2}px;
  width: 24px;
  height: 32px;
  background: ${HANDLE_COLOR};
  clip-path: path('M12 0 24 12V28A4 4 0 0 1 20 32H4A4 4 0 0 1 0 28V12Z');
}
.nuvik-catcher {
  width: ${CATCHER_SIZE}px;
  height: ${CATCHER_SIZE}px;
  z-index: 2147483646;
  touch-action: none;
}
.snapping.nuvik-handle, .snapping.nuvik-catcher {
  transition: left ${SLIDE_MS}ms ease-out, top ${SLIDE_MS}ms ease-out;
}`

/**
 * Makes both handles for a chapter. They hang beside its body, where neither a positioned body nor the
 * measuring of its contents gets in their way.
 */
export function makeHandles(doc: Document): Handles {
  addStyleOnce(doc, STYLE_ID, STYLE)
  return { start: makeHandle(doc, 'start'), end: makeHandle(doc, 'end') }
}

export function removeHandles({ start, end }: Handles): void {
  for (const element of partsOf(start, end)) element.remove()
}

export function setCatchersEnabled(handles: Handles | null, enabled: boolean): void {
  if (!handles) return
  for (const { catcher } of [handles.start, handles.end]) {
    catcher.style.pointerEvents = enabled ? 'auto' : 'none'
  }
}

/** Puts both handles at the ends of a range; the one that a finger holds stays with the finger. */
export function positionHandles(
  handles: Handles,
  range: Range,
  held?: { end: SelectionEnd; tip: ScreenPoint } | null,
): void {
  for (const end of ['start', 'end'] as const) {
    const tip = held?.end === end ? held.tip : lineEndAt(range, end)?.tip
    if (tip) place(handles[end], tip)
  }
}

/**
 * Where a range begins or ends on its line: the place below it for the tip of a handle, and the middle
 * of the line a pixel beside the range.
 */
export function lineEndAt(
  range: Range,
  end: SelectionEnd,
): { tip: ScreenPoint; text: ScreenPoint } | null {
  const box = visibleRects(range).at(end === 'start' ? 0 : -1)
  if (!box) return null
  const { vertical, rtl } = getDirection(range.startContainer.ownerDocument!)
  const middle = { x: (box.left + box.right) / 2, y: (box.top + box.bottom) / 2 }
  if (vertical) {
    const y = end === 'start' ? box.top : box.bottom
    return { tip: { x: middle.x, y }, text: { x: middle.x, y: end === 'start' ? y - 1 : y + 1 } }
  }
  const isLeft = (end === 'start') !== rtl
  const x = isLeft ? box.left : box.right
  return { tip: { x, y: box.bottom }, text: { x: isLeft ? x - 1 : x + 1, y: middle.y } }
}

/** Lets both handles glide to the ends of a range. */
export function snapHandles(handles: Handles, range: Range): void {
  const elements = partsOf(handles.start, handles.end)
  for (const element of elements) element.classList.add('snapping')
  positionHandles(handles, range)
  setTimeout(() => {
    for (const element of elements) element.classList.remove('snapping')
  }, SLIDE_MS)
}

/** Which handle a touch in a chapter takes. Those of a short word are both in reach: the nearer one. */
export function hitTestHandles(
  handles: Handles | null,
  doc: Document,
  { x, y }: ScreenPoint,
): SelectionEnd | null {
  let hit: SelectionEnd | null = null
  let shortest = Number.POSITIVE_INFINITY
  for (const end of ['start', 'end'] as const) {
    const catcher = handles?.[end].catcher
    if (!catcher?.isConnected || catcher.ownerDocument !== doc) continue
    const { left, top, width, height } = catcher.getBoundingClientRect()
    const away = [x - left - width / 2, y - top - height / 2].map(Math.abs)
    const distance = Math.hypot(...away)
    if (Math.max(...away) > GRAB_RADIUS || distance >= shortest) continue
    hit = end
    shortest = distance
  }
  return hit
}

function makeHandle(doc: Document, end: SelectionEnd): Handle {
  const make = (kind: string) => {
    // No div, since style sheets treat a chapter by the number and place of its divs.
    const element = doc.createElement('span')
    element.className = `${kind} ${kind}-${end}`
    doc.documentElement.append(element)
    return element
  }
  return { visual: make('nuvik-handle'), catcher: make('nuvik-catcher') }
}

/** The tip points at a place given in the chapter's client coordinates; both parts share their centre. */
function place({ visual, catcher }: Handle, { x, y }: ScreenPoint): void {
  const { scrollX = 0, scrollY = 0 } = visual.ownerDocument.defaultView ?? {}
  const middle = y - RISE + HANDLE_SIZE / 2
  for (const [element, size] of [
    [visual, HANDLE_SIZE],
    [catcher, CATCHER_SIZE],
  ] as const) {
    element.style.left = `${x + scrollX - size / 2}px`
    element.style.top = `${middle + scrollY - size / 2}px`
  }
}

function partsOf(...handles: Handle[]): HTMLElement[] {
  return handles.flatMap(({ visual, catcher }) => [visual, catcher])
}
