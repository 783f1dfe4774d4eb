import { sendToHost } from '../controller/hostEvents'

const boundDocs = new WeakSet<Document>()

/** Lets the button at the end of an article work, before a tap on it can count as anything else. */
export function bindArticleEnd(doc: Document): void {
  if (boundDocs.has(doc)) return
  boundDocs.add(doc)
  doc.addEventListener('click', onClick, { capture: true })
}

function onClick(event: MouseEvent): void {
  const target = event.target as Partial<Element> | null
  const button = target?.closest?.('[data-nuvik-action]')
  if (!button) return
  event.preventDefault()
  event.stopPropagation()
  if (button.getAttribute('data-nuvik-action') === 'judge') sendToHost('articleEndJudge')
}
