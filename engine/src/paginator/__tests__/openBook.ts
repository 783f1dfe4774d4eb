import { onTestFinished } from 'vitest'
import '../../paginator'
import type { EngineSection } from '../../shared/book'
import type { RendererEvents, RendererLocation } from '../../shared/renderer'
import type { Paginator } from '../element'

export interface Chapter {
  body: string
  css?: string
  /** Attributes of the root element. */
  root?: string
  linear?: 'no'
  /** The section cannot be loaded while this is set. */
  broken?: boolean
  /** Milliseconds until the section has loaded. */
  delay?: number
}

const BASE_STYLES = 'body { font: 16px/1.5 sans-serif } p { margin: 0 0 1em }'

export interface OpenBook {
  paginator: Paginator
  reports: RendererLocation[]
  /** Names of the events sent so far. */
  events: string[]
  /** Sections in use: the number of `load` calls without their `unload`. */
  holds: number[]
  /** Chapters that have been laid out. */
  documents: Set<Document>
}

export interface BookOptions {
  width?: number
  height?: number
  attributes?: Record<string, string>
  styles?: string
}

/** Opens a book of the given chapters as the reader page does, without going anywhere. */
export function openBook(
  chapters: (string | Chapter)[],
  { width = 400, height = 600, attributes = {}, styles = '' }: BookOptions = {},
): OpenBook {
  const holds = chapters.map(() => 0)
  const sections = chapters.map((chapter, index) =>
    section(typeof chapter === 'string' ? { body: chapter } : chapter, index, holds),
  )
  const frame = document.createElement('div')
  Object.assign(frame.style, { position: 'fixed', inset: '0 auto auto 0' })
  Object.assign(frame.style, { width: `${width}px`, height: `${height}px` })
  const paginator = document.createElement('tessary-paginator') as Paginator
  const opened: OpenBook = { paginator, reports: [], events: [], holds, documents: new Set() }
  listen(opened)
  paginator.open({ sections, resolveHref: () => null })
  frame.append(paginator)
  document.body.append(frame)
  onTestFinished(() => {
    paginator.destroy()
    frame.remove()
  })
  const all = {
    flow: 'paginated',
    gap: '10%',
    'top-margin': '20px',
    'bottom-margin': '30px',
    'max-column-count': '0',
    'column-threshold': '720px',
    ...attributes,
  }
  for (const [name, value] of Object.entries(all)) paginator.setAttribute(name, value)
  restyle(opened, styles)
  return opened
}

export function resize({ paginator }: OpenBook, width: number, height: number): void {
  Object.assign(paginator.parentElement!.style, { width: `${width}px`, height: `${height}px` })
}

/** Waits until no chapter is loading, and position and reports have not changed for some frames. */
export async function settled(book: OpenBook, frames = 12): Promise<void> {
  const { paginator, reports } = book
  let last = ''
  for (let calm = 0; calm < frames; calm++) {
    await new Promise(requestAnimationFrame)
    const now = `${paginator.start} ${paginator.viewSize} ${reports.length}`
    if (now !== last || isLoading(book)) calm = 0
    last = now
  }
}

/** Frames go on while a chapter loads, however long a busy machine takes for it. */
function isLoading({ paginator, documents }: OpenBook): boolean {
  const frames = [...paginator.shadowRoot!.querySelectorAll('iframe')]
  return frames.some(({ contentDocument }) => !documents.has(contentDocument!))
}

/** Changes the reading styles the way a setting does. */
export function restyle({ paginator }: OpenBook, styles: string): void {
  paginator.setStyles(['', `${BASE_STYLES} ${styles}`])
}

/** Paragraphs of numbered words, so that every letter of a chapter can be told from every other. */
export function prose(name: string, paragraphs: number, words = 60): string {
  return Array.from({ length: paragraphs }, (_, p) => {
    const text = Array.from({ length: words }, (_, w) => `${name}${p}.${w}`)
    return `<p id="${name}${p}">${text.join(' ')}</p>`
  }).join('\n')
}

function section(chapter: Chapter, index: number, holds: number[]): EngineSection {
  const createUrl = () => {
    const markup = `<?xml version="1.0"?><html xmlns="http://www.w3.org/1999/xhtml" ${chapter.root ?? ''}>
<head><title>Chapter</title><style>${chapter.css ?? ''}</style></head><body>${chapter.body}</body></html>`
    return URL.createObjectURL(new Blob([markup], { type: 'application/xhtml+xml' }))
  }
  return {
    id: index,
    linear: chapter.linear,
    load: async () => {
      if (chapter.delay) await new Promise((resolve) => setTimeout(resolve, chapter.delay))
      if (chapter.broken) throw new Error(`chapter ${index} is damaged`)
      holds[index]!++
      return createUrl()
    },
    unload: () => {
      holds[index]!--
    },
  }
}

function listen({ paginator, reports, events, documents }: OpenBook): void {
  const names: (keyof RendererEvents)[] = [
    'relocate',
    'load',
    'preview-load',
    'prepare-view',
    'create-overlayer',
    'location-ready',
    'navigated',
  ]
  for (const name of names) paginator.addEventListener(name, () => events.push(name))
  for (const name of ['load', 'preview-load']) {
    paginator.addEventListener(name, (event) => {
      documents.add((event as CustomEvent<RendererEvents['load']>).detail.doc)
    })
  }
  paginator.addEventListener('relocate', (event) => {
    reports.push((event as CustomEvent<RendererLocation>).detail)
  })
  paginator.addEventListener('prepare-view', (event) => {
    ;(event as CustomEvent<RendererEvents['prepare-view']>).detail.resolve()
  })
}
