const latest = new WeakMap<Element, Animation>()

/** Animates an element in place of what it was doing. */
export function animate(
  element: HTMLElement,
  keyframes: Keyframe[],
  options: KeyframeAnimationOptions,
): Animation {
  stopAnimation(element)
  const animation = element.animate(keyframes, options)
  latest.set(element, animation)
  return animation
}

/**
 * Stops the animation that `animate` started. Asking the element for its animations would compute
 * the styles of every page anew.
 */
export function stopAnimation(element: HTMLElement): void {
  latest.get(element)?.cancel()
  latest.delete(element)
}
