import { AWAITING_BOOK } from '../../../engine/src/protocol'
import { nativeBridge } from '../../platform/nativeBridge'
import { fetchWithTimeout } from '../../utils/network/request'
import { readerFontByKey } from '../appearance/readerFonts'
import { loadReaderSettings } from '../appearance/readerSettings'

const HOST_PAGE = '/tessary-js/nuvik-reader.html'

/** The object URL of the page once all its files are loaded. */
let heldPage: string | undefined

/** Where a frame gets the reader page from; the held one needs no network. */
export function readerPageUrl(query: URLSearchParams): string {
  // An object URL takes no query.
  return heldPage ? `${heldPage}#${query}` : `${HOST_PAGE}?${query}`
}

/** For a page that waits in a frame until its book is known. */
export function waitingPageUrl(): string {
  return `${heldPage ?? HOST_PAGE}${AWAITING_BOOK}`
}

/** Loads the reader page ahead, so that books open after the site has become unreachable. */
export async function holdReaderPage(): Promise<void> {
  // The phone app has the files on the device.
  if (heldPage || nativeBridge.isNative()) return
  const base = new URL(HOST_PAGE, location.origin).href
  // A copy that the browser kept from before an update would name the old scripts.
  const html = await fetchText(base, { cache: 'no-cache' })
  const page = new DOMParser().parseFromString(html, 'text/html')
  const files = [...page.querySelectorAll('script[src], link[href]')].map(
    (element) => element.getAttribute('src') ?? element.getAttribute('href')!,
  )
  const { path, italicPath } = readerFontByKey((await loadReaderSettings()).fontName)
  // The browser keeps them for the frame.
  const urls = [...files, path, italicPath].flatMap((file) =>
    file ? new URL(file, base).href : [],
  )
  await Promise.all(urls.map((url) => fetchText(url)))
  const baseElement = page.createElement('base')
  baseElement.href = base
  page.head.prepend(baseElement)
  // In Firefox an object URL's page does not count as part of the site that made it.
  for (const policy of page.querySelectorAll<HTMLMetaElement>('meta[http-equiv]')) {
    policy.content = policy.content.replaceAll("'self'", location.origin)
  }
  const parts = ['<!doctype html>', page.documentElement.outerHTML]
  heldPage ??= URL.createObjectURL(new Blob(parts, { type: 'text/html' }))
}

/** After a failure the next frame asks the server for the page: a new version may have replaced its files. */
export function dropReaderPage(): void {
  if (heldPage) URL.revokeObjectURL(heldPage)
  heldPage = undefined
}

async function fetchText(url: string, init?: RequestInit): Promise<string> {
  const response = await fetchWithTimeout(url, init)
  if (!response.ok) throw new Error(`${url}: ${response.status}`)
  return response.text()
}
