/** Measures now and whenever one of the elements changes its size; returns what ends that. */
export function watchSize(measure: () => void, ...elements: Element[]): () => void {
  measure()
  const observer = new ResizeObserver(measure)
  for (const element of elements) observer.observe(element)
  return () => observer.disconnect()
}

/** Also measures when a font has arrived, which changes the width of a text but not of its box. */
export function watchTextSize(measure: () => void, box: Element): () => void {
  const stopWatching = watchSize(measure, box)
  document.fonts.addEventListener('loadingdone', measure)
  return () => {
    stopWatching()
    document.fonts.removeEventListener('loadingdone', measure)
  }
}
