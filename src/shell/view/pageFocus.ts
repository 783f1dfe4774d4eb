import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { NavigationType, useLocation, useNavigationType } from 'react-router-dom'
import { moveFocusTo } from '../../ui/focus'

/** By what a control is found again on a page that was drawn anew. */
interface ControlMark {
  className: string
  name: string | null | undefined
  /** Among the controls of its class. */
  index: number
}

/** Not fields: on the way back, one would open the phone's keyboard. */
const CONTROLS = 'a[href], button'
const PAGE = '.routed-screen, [data-tab-page]'
const PAGE_IN_VIEW = '.routed-screen, [data-tab-page][aria-hidden=false]'
/** A page may wait that long for its rows, unless the user goes on before. */
const WAIT_MS = 5000
const USER_STEPS = ['pointerdown', 'wheel', 'keydown']

/**
 * Tells of each new page by moving the focus to its heading; on the way back, to the control that led
 * away from there. A page that takes the focus itself keeps it.
 */
export function usePageFocus(contentRef: RefObject<HTMLElement | null>): void {
  const { pathname, search } = useLocation()
  const path = pathname + search
  const isNewVisit = useNavigationType() === NavigationType.Push
  const shownPath = useRef(path)
  const lastUsed = useRef<Element>(null)
  const [marks] = useState(() => new Map<string, ControlMark>())

  useEffect(() => {
    const content = contentRef.current
    // Not on "focusin": a page may take the focus before the one that was left has been noted.
    const note = ({ target }: Event) => {
      lastUsed.current = (target as Element).closest(CONTROLS) ?? lastUsed.current
    }
    for (const type of ['click', 'keydown']) content?.addEventListener(type, note, true)
    return () => {
      for (const type of ['click', 'keydown']) content?.removeEventListener(type, note, true)
    }
  }, [contentRef])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another page moves the focus
  useLayoutEffect(() => {
    if (path === shownPath.current) return
    if (lastUsed.current) marks.set(shownPath.current, markOf(lastUsed.current))
    shownPath.current = path
    lastUsed.current = null
    return focusPage(contentRef.current!, isNewVisit ? undefined : marks.get(path))
  }, [path])
}

/** Moves the focus as soon as the page has what should get it. The returned function gives up. */
function focusPage(content: HTMLElement, mark: ControlMark | undefined): () => void {
  const before = document.activeElement
  const observer = new MutationObserver(move)
  const timer = setTimeout(stop, WAIT_MS)
  observer.observe(content, { childList: true, subtree: true, attributeFilter: ['style', 'inert'] })
  // A dialog that led here closes only after the page has come.
  observer.observe(document.body, { childList: true })
  for (const type of USER_STEPS) window.addEventListener(type, stop)
  move()
  return stop

  function stop() {
    observer.disconnect()
    clearTimeout(timer)
    for (const type of USER_STEPS) window.removeEventListener(type, stop)
  }
  function move() {
    // A page may lie above a tab page that stays in view.
    const page = [...content.querySelectorAll<HTMLElement>(PAGE_IN_VIEW)].at(-1)
    const active = document.activeElement as HTMLElement
    const isInPage = page?.contains(active)
    const isInDialog = active.closest('[aria-modal], [role=menu]') !== null
    const isTaken = active === before ? isInPage : isInDialog || (isInPage && active.tabIndex >= 0)
    if (isTaken) return stop()
    if (isInDialog) return
    const heading = page?.querySelector('h1')
    if (heading && active !== heading) moveFocusTo(heading)
    const control = page && mark && findControl(page, mark)
    // A tab page is still scrolled as it was left; another one begins at its top.
    control?.focus({ preventScroll: page?.hasAttribute('data-tab-page') })
    if (document.activeElement === (mark ? control : heading)) stop()
  }
}

/** A page that was left is no longer in the document, but still whole. */
function markOf(control: Element): ControlMark {
  const page = control.closest(PAGE) ?? (control.getRootNode() as ParentNode)
  const { className } = control
  return {
    className,
    name: nameOf(control),
    index: controlsOf(page, className).indexOf(control as HTMLElement),
  }
}

function findControl(page: Element, { className, name, index }: ControlMark) {
  const alike = controlsOf(page, className)
  return [alike[index], ...alike].find((control) => control && nameOf(control) === name)
}

function controlsOf(page: ParentNode, className: string): HTMLElement[] {
  const controls = [...page.querySelectorAll<HTMLElement>(CONTROLS)]
  return controls.filter((control) => control.className === className)
}

/** The label or the first text: what follows it in a row may have changed meanwhile. */
function nameOf(control: Element) {
  const texts = document.createTreeWalker(control, NodeFilter.SHOW_TEXT)
  return control.getAttribute('aria-label') ?? texts.nextNode()?.textContent
}
