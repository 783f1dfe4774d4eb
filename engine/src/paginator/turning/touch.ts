import { pageZoom } from '../../shared/pageZoom'
import type { RendererEvents, TouchState } from '../../shared/renderer'
import { hasSelection } from '../../shared/selection'
import { currentPage, isScrolled, scrollAxis } from '../flow'
import { setTouchAction } from '../layoutPass'
import { isBetweenPages, stopMoves } from '../place/moves'
import { send, settle, showsText } from '../place/settle'
import type { PaginatorState } from '../state'
import { cardLayer } from './cardMode'
import { pullDirection, turnPage } from './pageTurns'
import { settleSwipe, snap } from './snap'

/** A finger that moves less than this has not chosen a direction. */
const LOCK_DISTANCE = 5
/** A pull at the end of a chapter is meant from here on. */
const PULL_PX = 60
/** Milliseconds between two points that carry the same time. */
const FRAME_MS = 16.7

/** Listens to the touches of a chapter, which is a document of its own. */
export function bindTouch(state: PaginatorState, doc: Document): void {
  setTouchAction(state, doc)
  if (state.touch.boundDocuments.has(doc)) return
  state.touch.boundDocuments.add(doc)
  listenToTouch(state, doc)
  listenToWheel(state, doc)
}

export function listenToTouch(state: PaginatorState, target: EventTarget): void {
  const listen = (name: string, handle: (state: PaginatorState, event: TouchEvent) => void) =>
    target.addEventListener(name, (event) => handle(state, event as TouchEvent), { passive: false })
  listen('touchstart', startTouch)
  listen('touchmove', moveTouch)
  listen('touchend', endTouch)
  listen('touchcancel', cancelTouch)
}

/** A user who turns the wheel no longer waits for the saved position. */
export function listenToWheel(state: PaginatorState, target: EventTarget): void {
  const takeOver = () => {
    state.restoring = false
  }
  target.addEventListener('wheel', takeOver, { passive: true })
}

/** Wheels and the keyboard scroll the track as well, and stop anywhere. */
export function restOnPage(state: PaginatorState): void {
  const { touch, scroll, cards } = state
  const isBusy = scroll.turning || scroll.animating || cards.layer?.active || isCovered(state)
  if (isBusy || touch.sequence || hasSelection()) return
  if (isBetweenPages(state) || !showsText(state)) snap(state, 0, 0)
}

function startTouch(state: PaginatorState, event: TouchEvent): void {
  const { touch, parts } = state
  const point = event.changedTouches[0]
  const first = event.touches[0] ?? point
  if (!point || !first) return
  touch.swallowed = isCovered(state)
  if (touch.swallowed) return
  // A finger on a moving page holds it, but without swiping nothing would bring it back to its place.
  if (!isScrolled(state) && !state.host.hasAttribute('no-swipe')) {
    touch.reportOwed ||= state.scroll.animating
    stopMoves(state)
  }
  const axis = scrollAxis(state)
  touch.sequence = {
    x: point.screenX,
    y: point.screenY,
    t: event.timeStamp,
    vx: 0,
    vy: 0,
    pinched: false,
    direction: 'none',
    startTouch: { x: first.screenX, y: first.screenY },
    delta: { x: 0, y: 0 },
    startScroll: parts.container[axis],
    startPage: currentPage(state),
    lockedOffset: null,
    axis,
  }
  resend(state, 'doctouchstart', event)
}

function moveTouch(state: PaginatorState, event: TouchEvent): void {
  const { touch } = state
  state.restoring = false
  const point = event.changedTouches[0]
  const sequence = touch.sequence
  if (touch.swallowed || isCovered(state) || state.host.hasAttribute('no-swipe')) return
  if (hasSelection()) {
    // Otherwise the browser would scroll the track by itself.
    if (!isScrolled(state) && event.cancelable) event.preventDefault()
    return
  }
  if (!point || !sequence) return

  const x = point.screenX - sequence.startTouch.x
  const y = point.screenY - sequence.startTouch.y
  sequence.delta = { x, y }
  const isNear = Math.abs(x) < LOCK_DISTANCE && Math.abs(y) < LOCK_DISTANCE
  if (sequence.direction !== 'none' && isNear) return
  if (sequence.direction === 'none' && Math.max(Math.abs(x), Math.abs(y)) > LOCK_DISTANCE) {
    sequence.direction = Math.abs(x) > Math.abs(y) ? 'horizontal' : 'vertical'
  }
  sequence.axis = scrollAxis(state)
  resend(state, 'doctouchmove', event)

  sequence.pinched ||= pageZoom() > 1
  if (sequence.pinched) return
  if (event.touches.length > 1) {
    if (touch.moved) event.preventDefault()
    return
  }
  measureSpeed(sequence, point, event.timeStamp)
  if (!isScrolled(state)) drag(state, sequence, event)
  else if (pullDirection(state, sequence) && event.cancelable) event.preventDefault()
}

function measureSpeed(sequence: TouchState, point: Touch, now: number): void {
  const time = now - sequence.t || FRAME_MS
  sequence.vx = (sequence.x - point.screenX) / time
  sequence.vy = (sequence.y - point.screenY) / time
  sequence.x = point.screenX
  sequence.y = point.screenY
  sequence.t = now
}

/** Keeps the track under the finger; the browser's own scrolling would carry it past several pages. */
function drag(state: PaginatorState, sequence: TouchState, event: TouchEvent): void {
  const { container } = state.parts
  if (sequence.direction === 'none') return
  if (sequence.axis === 'scrollTop') {
    // Pages of vertical text lie below each other, where the browser scrolls well enough.
    if (sequence.direction === 'vertical') state.touch.moved = true
    return
  }
  event.preventDefault()
  sequence.lockedOffset ??= sequence.startScroll
  if (sequence.direction === 'vertical') {
    container.scrollLeft = sequence.lockedOffset
    return
  }
  state.touch.moved = true
  const cards = cardLayer(state)
  if (cards) {
    const { x } = sequence.delta
    // Refused at an end of the book or before the card is ready: the next move tries again.
    const runs =
      cards.active ||
      (!state.promotion && cards.begin(x < 0 ? 'next' : 'prev', sequence.startTouch.x))
    if (runs) cards.move(sequence.x, x)
    return
  }
  container.scrollLeft = sequence.lockedOffset - sequence.delta.x
}

function endTouch(state: PaginatorState, event: TouchEvent): void {
  const { touch, parts } = state
  const { swallowed, sequence } = touch
  touch.swallowed = false
  if (swallowed || isCovered(state)) return
  resend(state, 'doctouchend', event)
  touch.moved = false

  const isHeld = sequence?.direction === 'vertical' && sequence.axis === 'scrollLeft'
  if (isScrolled(state) || state.host.hasAttribute('no-swipe') || isHeld) {
    if (isHeld && sequence.lockedOffset !== null) parts.container.scrollLeft = sequence.lockedOffset
    touch.sequence = null
    if (touch.reportOwed) settle(state, 'scroll')
    const isLetGo = event.type === 'touchend' && event.touches.length === 0
    const pull = isLetGo && sequence && !sequence.pinched && pullDirection(state, sequence, PULL_PX)
    if (pull) turnPage(state, pull)
    // It may have stopped a moving page.
    restOnPage(state)
    return
  }
  if (state.cards.layer?.active) {
    touch.sequence = null
    state.cards.layer.settleByGesture().then(() => {
      if (touch.reportOwed) settle(state, 'scroll')
      restOnPage(state)
    })
    return
  }
  requestAnimationFrame(() => settleSwipe(state, sequence))
}

/** The system has taken the finger away: the page goes to the nearest place without its speed. */
function cancelTouch(state: PaginatorState, event: TouchEvent): void {
  const { sequence } = state.touch
  if (sequence) Object.assign(sequence, { vx: 0, vy: 0 })
  state.cards.layer?.interrupt()
  endTouch(state, event)
}

function resend(
  state: PaginatorState,
  name: 'doctouchstart' | 'doctouchmove' | 'doctouchend',
  event: TouchEvent,
): void {
  const detail: RendererEvents[typeof name] = {
    touch: event.changedTouches[0]!,
    touchState: state.touch.sequence,
  }
  send(state, name, detail, { bubbles: true, composed: true })
}

function isCovered({ jump }: PaginatorState): boolean {
  return jump.isActive || jump.isCovered
}
