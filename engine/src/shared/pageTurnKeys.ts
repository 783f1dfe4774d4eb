type PageTurn = 'prevPage' | 'nextPage'

const ARROWS: Record<string, PageTurn> = { ArrowLeft: 'prevPage', ArrowRight: 'nextPage' }
const SCREENS: Record<string, PageTurn> = {
  PageUp: 'prevPage',
  PageDown: 'nextPage',
  ' ': 'nextPage',
}

/** What takes arrow keys for itself, and what is pressed or scrolled by the others. Links only take Enter. */
const FIELDS = 'input, textarea, select'
const CONTROLS = `${FIELDS}, button, summary, [tabindex], [tabindex] a[href]`

/** The page turn that a key press asks for. Controls that have the focus, and shortcuts, keep their keys. */
export function pageTurnOfKey(event: KeyboardEvent): PageTurn | undefined {
  const { key, altKey, ctrlKey, metaKey, shiftKey, defaultPrevented } = event
  if (defaultPrevented || altKey || ctrlKey || metaKey) return undefined
  // The target may belong to another frame, where `instanceof` does not hold.
  const target = event.target as Partial<HTMLElement> | null
  if (target?.isContentEditable || target?.matches?.(key in ARROWS ? FIELDS : CONTROLS)) {
    return undefined
  }
  // As in the browser, where it scrolls back.
  if (shiftKey) return key === ' ' ? 'prevPage' : undefined
  return ARROWS[key] ?? SCREENS[key]
}
