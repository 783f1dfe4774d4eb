import { type FootnoteEvents, FootnoteHandler } from '../footnotes'
import { waitForColors } from '../marks/chapterHooks'
import { showWithoutColors } from '../marks/tiers/waiting'
import { toDataUrl } from '../shared/files/dataUrl'
import type { Renderer, RendererEvents } from '../shared/renderer'
import type { View, ViewEvents } from '../view'
import { drawSection, onDrawAnnotation, onShowAnnotation } from './annotations/annotations'
import { highlightCode, onChapterLoad, onPreviewLoad } from './chapters'
import { closeFootNote, isFootNoteOpen } from './footnoteDialog'
import { replaceFootnote } from './footnoteView'
import { sendToHost } from './hostEvents'
import { onRelocated } from './locationReports'
import { page } from './page'
import { updateOpenWords } from './selection/openWords'
import { fontsReady } from './styles/fonts'
import { onClickView, onTouchMove, onTouchStart } from './taps'

type Answers<Events> = { [Name in keyof Events]?: (detail: Events[Name]) => void }

const footnotes = new FootnoteHandler()
footnotes.addEventListener('before-render', (event) => {
  const { view } = (event as CustomEvent<FootnoteEvents['before-render']>).detail
  wireView(view)
  wireRenderer(view.renderer)
  replaceFootnote(view)
})

/** Listens to the events that only the book's own view sends, not the view of a footnote. */
export function wireReading(view: View): void {
  listen<ViewEvents>(view, {
    load: onChapterLoad,
    'preview-load': onPreviewLoad,
    relocate: onRelocated,
  })
  listen<RendererEvents>(view.renderer, {
    relocate: updateOpenWords,
    'location-ready': () => sendToHost('onLocationReady'),
    doctouchstart: onTouchStart,
    doctouchmove: onTouchMove,
  })
  // Pages of a fixed size are laid out anew without a report.
  new ResizeObserver(updateOpenWords).observe(view.renderer)
  wireRenderer(view.renderer)
}

function wireRenderer(renderer: Renderer): void {
  listen<RendererEvents>(renderer, {
    'prepare-view': prepareView,
    load: ({ doc }) => showWithoutColors(doc),
  })
}

/** A chapter that has been jumped to is shown with its font, colours and page numbers in place. */
async function prepareView({ doc, resolve }: RendererEvents['prepare-view']): Promise<void> {
  try {
    await fontsReady(page.style, doc)
    await waitForColors(doc)
    await page.view?.savedPageCounts
  } catch (error) {
    console.warn(error)
  } finally {
    resolve()
  }
}

/** Taps, annotations, links and pictures, in the book as well as in a note. */
export function wireView(view: View): void {
  listen<ViewEvents>(view, {
    'create-overlay': ({ index }) => {
      drawSection(view, index)
      const chapter = view.renderer.getContents().find((content) => content.index === index)
      if (chapter) highlightCode(chapter.doc)
    },
    'click-view': (detail) => onClickView(view, detail),
    'draw-annotation': onDrawAnnotation,
    'show-annotation': (detail) => onShowAnnotation(view, detail),
    'click-image': ({ img }) => void sendImage(img.src),
  })
  view.addEventListener('external-link', (event) => {
    // The app decides what happens to it; the view would open it.
    event.preventDefault()
    const { href } = (event as CustomEvent<ViewEvents['external-link']>).detail
    if (/^(https?|mailto):/i.test(href)) sendToHost('onExternalLink', href)
  })
  view.addEventListener('link', (event) => onLink(event as CustomEvent<ViewEvents['link']>))
  view.history.addEventListener('pushstate', () => {
    const { canGoBack, canGoForward } = view.history
    sendToHost('onPushState', { canGoBack, canGoForward })
  })
}

/** A note opens by itself over the page; one that cannot be shown is followed like any link. */
function onLink(event: CustomEvent<ViewEvents['link']>): void {
  const { view } = page
  if (!view?.book) return
  const followInBook = () => {
    if (isFootNoteOpen()) closeFootNote()
    return view.goTo(event.detail.href)
  }
  const shown = footnotes.handle(view.book, event)
  shown?.catch((error) => {
    console.error(error)
    // Its chapter is out of sight, and marks for the same chapter on the page would be drawn there.
    page.note = undefined
    return followInBook()
  })
  // Cut out of its chapter, a link may no longer look like a reference; the note's view must stay.
  if (!shown && event.target !== view) {
    event.preventDefault()
    void followInBook()
  }
}

/** Pictures of a book have object or data URLs; fetching any other would tell a stranger of the user. */
async function sendImage(url: string): Promise<void> {
  if (!/^(blob|data):/i.test(url)) return
  try {
    const response = await fetch(url)
    sendToHost('onImageClick', await toDataUrl(await response.blob()))
  } catch (error) {
    console.warn(error)
  }
}

function listen<Events>(target: EventTarget, answers: Answers<Events>): void {
  for (const [name, answer] of Object.entries(answers)) {
    target.addEventListener(name, (event) =>
      (answer as (detail: unknown) => void)((event as CustomEvent).detail),
    )
  }
}
