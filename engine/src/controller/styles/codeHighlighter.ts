import type { HLJSApi } from 'highlight.js'
import { rewriteText } from '../../marks/rewriteText'
import { wait } from '../../paginator/animation'
import { CODE_MARK, isMarkSpan } from '../../shared/text/markSpan'
import { shownChapters } from '../page'

const LINK_ID = 'nuvik-code-theme'
/** On a listing that has its colours. */
const DONE_CLASS = 'hljs'
const LOAD_TIMEOUT_MS = 10_000
const ATTEMPTS = 3
/** Listings that are coloured before the page gets its turn. */
const CHUNK = 10

/** The style sheet of each theme; any other name leaves the listings as they are. */
const THEMES: Record<string, () => Promise<{ default: string }>> = {
  github: () => import('highlight.js/styles/github.css?url'),
  'github-dark': () => import('highlight.js/styles/github-dark.css?url'),
  'atom-one-light': () => import('highlight.js/styles/atom-one-light.css?url'),
  'atom-one-dark': () => import('highlight.js/styles/atom-one-dark.css?url'),
}

let library: Promise<HLJSApi | undefined> | undefined

/** Colours the program listings of a chapter. */
export async function applyCodeHighlighting(theme: string, doc: Document): Promise<void> {
  if (!doc.body || !Object.hasOwn(THEMES, theme)) return
  const listings = listingsOf(doc)
  if (!listings.length && !doc.querySelector(`.${DONE_CLASS}`)) return
  await linkTheme(theme, doc)
  library ??= loadLibrary()
  const hljs = await library
  if (!hljs) {
    library = undefined
    return
  }
  for (let start = 0; start < listings.length; start += CHUNK) {
    if (start) await wait(0)
    const chunk = listings.slice(start, start + CHUNK)
    rewriteText(doc, () => chunk.filter((listing) => highlight(hljs, listing)).length)
  }
}

/** With "off", chapters that have their colours keep them. */
export async function changeCodeHighlightTheme(theme: string): Promise<void> {
  for (const { doc } of shownChapters()) await applyCodeHighlighting(theme, doc)
}

function highlight(hljs: HLJSApi, listing: Element): boolean {
  const language = languageOf(listing)
  if (!language || !hljs.getLanguage(language) || listing.classList.contains(DONE_CLASS))
    return false
  try {
    const { value } = hljs.highlight(listing.textContent, { language, ignoreIllegals: true })
    // Every part gets a name by which positions in the book know that it does not count.
    listing.innerHTML = value.replaceAll('<span class="', `<span class="${CODE_MARK} `)
    listing.classList.add(DONE_CLASS)
    return true
  } catch (error) {
    console.warn('[CodeHighlighter] listing left as it is:', error)
    return false
  }
}

async function loadLibrary(): Promise<HLJSApi | undefined> {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      const { default: hljs } = await Promise.race([
        import('highlight.js/lib/common'),
        failAfter(LOAD_TIMEOUT_MS),
      ])
      return hljs
    } catch (error) {
      console.error('[CodeHighlighter] Load error:', error)
    }
  }
  console.error('[CodeHighlighter] Max retries reached, giving up')
  return undefined
}

function failAfter(duration: number): Promise<never> {
  return new Promise((_, reject) => {
    setTimeout(() => reject(new Error('Script load timeout')), duration)
  })
}

async function linkTheme(theme: string, doc: Document): Promise<void> {
  try {
    const { default: url } = await THEMES[theme]!()
    const link = (doc.getElementById(LINK_ID) ?? doc.createElement('link')) as HTMLLinkElement
    const { href } = new URL(url, document.baseURI)
    if (link.href !== href) Object.assign(link, { id: LINK_ID, rel: 'stylesheet', href })
    if (!link.isConnected) doc.head?.append(link)
  } catch (error) {
    console.error('[CodeHighlighter] theme not loaded:', error)
  }
}

const LISTINGS = 'pre code, pre:is(.snippet, .code, [class*="language-"], [data-language])'

/**
 * The program listings of a chapter. Those with markup of their own, such as colours or references to
 * notes, are left out and keep it.
 */
function listingsOf(doc: Document): Element[] {
  return [...doc.querySelectorAll(LISTINGS)].filter((listing) =>
    [...listing.querySelectorAll('*')].every(isMarkSpan),
  )
}

/** The language that the markup of a listing names. */
function languageOf(listing: Element): string | undefined {
  const [, type] = /^(?:text|application)\/(.+)$/.exec(listing.getAttribute('type') ?? '') ?? []
  const { parentElement: parent } = listing
  const name = nameIn(listing) ?? type ?? (parent ? nameIn(parent) : undefined)
  return name?.toLowerCase()
}

function nameIn(element: Element): string | undefined {
  const [, name] = /(?:^|\s)lang(?:uage)?-(\S+)/.exec(element.getAttribute('class') ?? '') ?? []
  return element.getAttribute('data-language') || name
}
