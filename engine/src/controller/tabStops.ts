const STOPS =
  'a[*|href], area[href], audio, video, summary, button, input, select, textarea, [tabindex]'

const followedDocuments = new WeakSet<Document>()

/**
 * Keeps Tab on the page that is read. The browser would scroll to the next note of the chapter, however
 * many pages away, and the reader's place would be lost.
 */
export function keepTabOnPage(doc: Document): void {
  if (followedDocuments.has(doc)) return
  followedDocuments.add(doc)
  const ownIndexes = new Map<Element, string | null>()
  // Some part must show: the next page begins exactly where this one ends.
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting, intersectionRatio } of entries) {
        const isShown = isIntersecting && intersectionRatio > 0
        setTabIndex(target, isShown ? ownIndexes.get(target)! : '-1')
        // Enter would open a note that is out of sight, and Space would not turn the page.
        if (!isShown && target === doc.activeElement) (target as HTMLElement).blur()
      }
    },
    { threshold: 0.01 },
  )
  for (const stop of doc.querySelectorAll(STOPS)) {
    ownIndexes.set(stop, stop.getAttribute('tabindex'))
    observer.observe(stop)
  }
}

function setTabIndex(element: Element, value: string | null): void {
  if (value === null) element.removeAttribute('tabindex')
  else element.setAttribute('tabindex', value)
}
