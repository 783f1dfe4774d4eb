import { wireFootnoteDialog } from './controller/footnoteDialog'
import { sendToHost } from './controller/hostEvents'
import { open } from './controller/opening'
import { installPageFunctions } from './controller/pageFunctions'
import type { ReaderQuery } from './protocol'

/**
 * The page controller. Loading it opens the book that the page's address names; whoever hosts the
 * page hears of it through `hostBridge` and steers it by the page's functions.
 */
installPageFunctions()
// Nearly every book needs it, and it can come while the book is on its way.
void import('./paginator')
wireFootnoteDialog()
openFromAddress().catch((error) => {
  console.error('Failed to open book:', error)
  sendToHost('onError', { message: error?.message || 'Failed to open EPUB file' })
})

async function openFromAddress(): Promise<void> {
  const query = readQuery()
  await open(await fetchBook(query.url ?? query.bookUrl), query)
}

/** Each value is JSON text; one that is not counts as absent. */
function readQuery(): Partial<ReaderQuery> & { url?: string } {
  const entries = [...new URLSearchParams(location.search)].flatMap(([name, text]) => {
    try {
      return [[name, JSON.parse(text)]]
    } catch {
      return []
    }
  })
  return Object.fromEntries(entries)
}

/** Only books of the app's own: a link to this page must not open a stranger's book in its place. */
async function fetchBook(address: string | undefined): Promise<File> {
  const url = new URL(address ?? '', location.href)
  if (url.origin !== location.origin) throw new Error('The book does not come from this site')
  const response = await fetch(url, { mode: 'same-origin' })
  const blob = await response.blob()
  return new File([blob], url.pathname, { type: blob.type })
}
