import type { ReaderQuery } from '../protocol'
import { passFocusOn } from './focus'
import { wireFootnoteDialog } from './footnoteDialog'
import { sendToHost } from './hostEvents'
import { open } from './opening'
import { page } from './page'
import { installPageFunctions } from './pageFunctions'
import { listenForEndingTap } from './selection/endingTap'
import { loadFontInDoc } from './styles/fonts'
import { setReadingRules } from './styles/readingFeatures'

/** Gives the page its functions and opens the book that its URL names. */
export function startController(): void {
  installPageFunctions()
  wireFootnoteDialog()
  listenForEndingTap(document)
  window.addEventListener('focus', passFocusOn)
  openFromUrl().catch((error) => {
    console.error('Failed to open book:', error)
    sendToHost('onError', { message: error?.message || 'Failed to open EPUB file' })
  })
}

async function openFromUrl(): Promise<void> {
  const query = readQuery()
  page.style = query.style ?? {}
  // The first chapter then finds the font cached. A preload link would count as unused by this page.
  void loadFontInDoc(page.style, document)
  await setReadingRules(query.readingRules ?? {})
  await open(await fetchBook(query.url ?? query.bookUrl), query)
}

/** Each value is JSON text; one that is not counts as absent. */
function readQuery(): Partial<ReaderQuery> & { url?: string } {
  const entries = [...new URLSearchParams(location.search || location.hash.slice(1))].flatMap(
    ([name, text]) => {
      try {
        return [[name, JSON.parse(text)]]
      } catch {
        return []
      }
    },
  )
  return Object.fromEntries(entries)
}

/** Only books of the app's own: a link to this page must not open a stranger's book in its place. */
async function fetchBook(bookUrl: string | undefined): Promise<File> {
  const url = new URL(bookUrl ?? '', document.baseURI)
  if (url.origin !== location.origin) throw new Error('The book does not come from this site')
  const response = await fetch(url, { mode: 'same-origin' })
  const blob = await response.blob()
  return new File([blob], url.pathname, { type: blob.type })
}
