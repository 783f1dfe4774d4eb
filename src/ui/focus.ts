/** Parts that are taken away without leaving the document. */
const OUT_OF_REACH = '[hidden], [inert]'

/** What has the focus, or had it until it was taken away. */
let focused: Element | null = null

/**
 * Moves the focus on when the control that has it is taken away: to what came in its place, else to
 * what stood beside it. Browsers would drop it, and the next Tab would begin at the top of the page.
 * Works until the returned function is called.
 */
export function watchLostFocus(): () => void {
  const observer = new MutationObserver((changes) => {
    const active = document.activeElement
    if (!focused || (active !== document.body && active !== focused)) return
    if (focused.isConnected && !focused.closest(OUT_OF_REACH)) return
    const loss = changes.find(({ type, target, removedNodes }) =>
      type === 'attributes'
        ? (target as Element).matches(OUT_OF_REACH)
        : [...removedNodes].some((node) => node.contains(focused)),
    )
    // A dialog gives the focus back by itself.
    if (loss && loss.target !== document.body) passOn(loss, changes)
  })
  const onFocus = ({ target }: FocusEvent) => {
    focused = target as Element
    observer.disconnect()
    // Only what the control stands in can take it away: these few elements cost nothing to watch.
    for (let part = focused.parentElement; part; part = part.parentElement) {
      observer.observe(part, { childList: true, attributeFilter: ['hidden', 'inert'] })
    }
  }
  // A press beside all controls drops the focus for good.
  const onMouseUp = () => {
    if (document.activeElement === document.body) focused = null
  }
  const ignoreHeldKeys = createHeldKeyFilter()
  document.addEventListener('focusin', onFocus)
  document.addEventListener('keydown', ignoreHeldKeys, true)
  document.addEventListener('mouseup', onMouseUp, true)
  return () => {
    document.removeEventListener('focusin', onFocus)
    document.removeEventListener('keydown', ignoreHeldKeys, true)
    document.removeEventListener('mouseup', onMouseUp, true)
    observer.disconnect()
  }
}

/** A key that is still held down when the focus moves must not press the next control, too. */
function createHeldKeyFilter(): (event: KeyboardEvent) => void {
  let pressed: EventTarget | null = null
  return (event) => {
    const { key, repeat, target } = event
    if (!repeat) pressed = target
    const isOnNext = target !== pressed && (target as Element).matches('a, button')
    if (isOnNext && (key === 'Enter' || key === ' ')) event.preventDefault()
  }
}

/** Takes the focus off a control for good: nothing else gets it when the control is taken away. */
export function releaseFocus(control: HTMLElement): void {
  if (focused === control) focused = null
  control.blur()
}

function passOn(loss: MutationRecord, changes: MutationRecord[]): void {
  const isHidden = loss.type === 'attributes'
  const place = isHidden ? loss.target.parentNode : loss.target
  const { previousSibling, nextSibling } = isHidden ? loss.target : loss
  const heirs = changes
    .filter(({ target }) => target === place)
    .flatMap(({ addedNodes }) => [...addedNodes])
  heirs.push(...[nextSibling, previousSibling].filter((node) => node !== null))
  heirs.push(...withParents(place))
  heirs.find(moveFocusTo)
}

/** An element and all that it stands in, the nearest first, up to what stands in the body. */
export function withParents(element: Node | null): Node[] {
  const isInBody = element && element !== document.body
  return isInBody ? [element, ...withParents(element.parentNode)] : []
}

/**
 * Puts the focus on a control or a text; false when it is out of reach. A screen reader reads the text out,
 * or only its heading, and Tab goes on from there.
 */
export function moveFocusTo(part: Node): boolean {
  if (!(part instanceof HTMLElement) || !part.isConnected) return false
  const isControl = part.tabIndex >= 0 || part.hasAttribute('tabindex')
  if (!isControl && !part.textContent?.trim()) return false
  const goal = isControl ? part : (part.querySelector<HTMLElement>('h1, h2, h3') ?? part)
  if (!isControl) goal.tabIndex = -1
  goal.focus({ preventScroll: true })
  return document.activeElement === goal
}
