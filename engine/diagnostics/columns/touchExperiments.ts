/** For a real touch screen: does the browser cancel a touch sequence when the track moves under it? */
import type { Stage } from './stage'
import { applyTransform, resetTrack } from './trackProbe'

/** What moves at the first touchmove; "scrollTA" scrolls with `touch-action: none`. */
type ExperimentMode = 'none' | 'html' | 'body' | 'scroll' | 'scrollTA'

/** The pad stands for the track and moves as soon as it is touched. */
export function setupTouchPad(pad: HTMLElement): void {
  const log: { ev: string; t: number }[] = []
  const note = (ev: string) => log.push({ ev, t: Math.round(performance.now()) })
  const onTouch = ({ type }: Event) => {
    note(type)
    if (type === 'touchend' || type === 'touchcancel') pad.style.transform = ''
    if (type === 'touchstart' && !pad.style.transform) {
      pad.style.transform = 'translateX(-60px)'
      note('applyTransform')
    }
  }
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel']) {
    pad.addEventListener(type, onTouch, { passive: true })
  }
  Object.assign(window, { __touchLog: log })
}

/** Call it after the document is written, which drops all earlier listeners. */
export function setupIframeTouchExperiment(stage: Stage): void {
  const { doc, root, geo } = stage
  const log: { ev: string; x?: number }[] = []
  let mode: ExperimentMode = 'none'
  let isArmed = true

  const listen = (type: `touch${'start' | 'move' | 'end' | 'cancel'}`, on: (x: number) => void) => {
    const listener = (event: TouchEvent) => on(Math.round(event.changedTouches[0]?.screenX ?? -1))
    doc.addEventListener(type, listener, { passive: false })
  }
  const moveTrack = () => {
    if (mode === 'html' || mode === 'body') {
      applyTransform(stage, mode === 'html' ? root : doc.body)
      log.push({ ev: `applyTransform:${mode}` })
    } else if (mode !== 'none') {
      root.scrollLeft = geo.step
      log.push({ ev: `applyScrollLeft:${mode}@${root.scrollLeft}` })
    }
  }

  listen('touchstart', (x) => log.push({ ev: 'touchstart', x }))
  listen('touchmove', (x) => {
    log.push({ ev: 'touchmove', x })
    if (isArmed) moveTrack()
    isArmed = false
  })
  listen('touchend', () => {
    log.push({ ev: 'touchend' })
    isArmed = true
  })
  listen('touchcancel', () => {
    log.push({ ev: 'TOUCHCANCEL' })
    isArmed = true
    resetTrack(stage)
  })

  const setMode = (next: ExperimentMode) => {
    mode = next
    log.length = 0
    isArmed = true
    resetTrack(stage)
    // The browser reads it when a touch starts, not later.
    doc.body.style.touchAction = mode === 'scrollTA' ? 'none' : ''
  }
  Object.assign(window, { __iframeTouchLog: log, __setTouchExperimentMode: setMode })
}
