import { createInertUrl } from '../../utils/markup/inertUrl'
import { getMdictResource, getMdictResources, lookupMdict } from './mdictClient'
import type { MdictEntry } from './mdictProtocol'

/** An entry as a page of its own. Its object URLs live until `release` is called. */
export interface EntryDocument {
  html: string
  release: () => void
}

/** Returns what stands in place of a reference. */
type Rewrite = (reference: string) => string

const EXTERNAL_REF = /^(?:[a-z][a-z0-9+.-]*:|\/\/|#)/i
const CSS_URL = /url\(\s*(["']?)(.*?)\1\s*\)/gi

const POLICY =
  "script-src 'none'; object-src 'none'; frame-src 'none'; form-action 'none'; base-uri 'none'"
const BASE_STYLE = `body { margin: 0; padding: 10px 12px; color: #222; -webkit-text-size-adjust: 100%;
  font: 14px/1.65 system-ui, -apple-system, "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", sans-serif; }
img { max-width: 100%; height: auto; }
`

/**
 * The first entry for one of the spellings, with its stylesheet and pictures from the `.mdd`; null
 * when there is none.
 */
export async function loadEntryDocument(
  spellings: string[],
  hasResources: boolean,
): Promise<EntryDocument | null> {
  let entry: MdictEntry | null = null
  for (const spelling of spellings) entry ??= await lookupMdict(spelling)
  if (!entry?.html) return null
  // A parsed document is inert: it loads and runs nothing.
  const page = new DOMParser().parseFromString(`<body>${entry.html}`, 'text/html')
  const stylesheetName = page.querySelector('link[href$=".css" i]')?.getAttribute('href')
  for (const element of page.querySelectorAll('link, script, meta, base')) element.remove()

  const stylesheet =
    hasResources && stylesheetName ? (await getMdictResource(stylesheetName)).bytes : null
  const style = page.createElement('style')
  // A style element has no escaping of its own: its text could close it.
  style.textContent =
    BASE_STYLE + new TextDecoder().decode(stylesheet ?? undefined).replaceAll('</', '<\\/')
  page.head.innerHTML = `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${POLICY}">`
  page.head.append(style)
  // A followed link would replace the entry, a relative one with the app itself.
  for (const link of page.querySelectorAll('a, area')) {
    link.removeAttribute('href')
    link.removeAttribute('xlink:href')
  }

  const urls = hasResources ? await embedResources(page) : []
  return {
    html: `<!doctype html>${page.documentElement.outerHTML}`,
    release: () => urls.forEach(URL.revokeObjectURL),
  }
}

/** Points the page's references at the dictionary's files, and returns the object URLs made for them. */
async function embedResources(page: Document): Promise<string[]> {
  const names = new Set<string>()
  rewriteReferences(page, (reference) => {
    if (reference && !EXTERNAL_REF.test(reference)) names.add(reference)
    return reference
  })
  const urls = new Map<string, string>()
  for (const { name, mime, bytes } of await getMdictResources([...names])) {
    if (bytes) urls.set(name, await createInertUrl(bytes, mime))
  }
  rewriteReferences(page, (reference) => urls.get(reference) ?? reference)
  return [...urls.values()]
}

function rewriteReferences(page: Document, rewrite: Rewrite): void {
  const rewriteAttribute = (selector: string, name: string, change: Rewrite) => {
    for (const element of page.querySelectorAll(`${selector}[${name}]`)) {
      element.setAttribute(name, change(element.getAttribute(name)!))
    }
  }
  const rewriteCss: Rewrite = (css) =>
    css.replace(CSS_URL, (whole, _quote, written: string) => {
      const url = rewrite(written.trim())
      return url === written.trim() ? whole : `url("${url}")`
    })

  rewriteAttribute(':is(img, source, audio, video, embed)', 'src', (src) => rewrite(src.trim()))
  rewriteAttribute('', 'srcset', (srcset) =>
    srcset.replace(/(?<=(?:^|,)\s*)[^\s,]+/g, (url) => rewrite(url)),
  )
  rewriteAttribute('', 'style', rewriteCss)
  for (const style of page.querySelectorAll('style'))
    style.textContent = rewriteCss(style.textContent)
}
