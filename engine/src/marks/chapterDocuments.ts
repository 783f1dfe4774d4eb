import { isBlank } from '../shared/text/blankText'

interface TierTargets {
  documents: Document[]
  /** Frames that show nothing yet. */
  loadingFrames: HTMLIFrameElement[]
}

/**
 * All documents with text on the reader page: chapters on screen, chapters made ready out of sight and
 * notes. They are looked up each time, since a list would keep the documents of gone chapters alive.
 */
export function collectTierTargets(): TierTargets {
  const documents = tierDocReady(document) ? [document] : []
  const loadingFrames: HTMLIFrameElement[] = []
  const seen = new Set([document])

  const visit = (root: ParentNode, selector: string) => {
    for (const element of root.querySelectorAll(selector)) {
      if (element.shadowRoot) visit(element.shadowRoot, selector)
      else if (element.localName === 'iframe') visitFrame(element as HTMLIFrameElement)
    }
  }
  const visitFrame = (frame: HTMLIFrameElement) => {
    const doc = documentOf(frame)
    if (!doc) loadingFrames.push(frame)
    if (!doc?.body || seen.has(doc)) return
    seen.add(doc)
    if (tierDocReady(doc)) documents.push(doc)
    else loadingFrames.push(frame)
    visit(doc.body, 'iframe')
  }
  visit(document.body, '*')
  return { documents, loadingFrames }
}

/** Whether there is anything to read in a document; a cover has no text. */
export function tierDocReady(doc: Document): boolean {
  if (!doc.body) return false
  const walker = doc.createTreeWalker(doc.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) if (!isBlank(walker.currentNode.nodeValue)) return true
  return false
}

function documentOf(frame: HTMLIFrameElement): Document | null {
  try {
    return frame.contentDocument
  } catch {
    return null
  }
}
