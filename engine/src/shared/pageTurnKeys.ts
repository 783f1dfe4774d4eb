/** The page turn that a key press asks for. Text fields, sliders and shortcuts keep their arrow keys. */
export function pageTurnOfKey(event: KeyboardEvent): 'prevPage' | 'nextPage' | undefined {
  const { key, altKey, ctrlKey, metaKey, shiftKey, defaultPrevented } = event
  if (defaultPrevented || altKey || ctrlKey || metaKey || shiftKey) return undefined
  // The target may belong to another frame, where `instanceof` does not hold.
  const target = event.target as Partial<HTMLElement> | null
  if (target?.isContentEditable || target?.matches?.('input, textarea, select')) return undefined
  if (key === 'ArrowLeft') return 'prevPage'
  return key === 'ArrowRight' ? 'nextPage' : undefined
}
