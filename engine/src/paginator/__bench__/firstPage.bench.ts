/*
 * Times how long a long chapter takes to reach the screen, once through the paginator and once in
 * a plain iframe with CSS columns. Both sides load the same text from a fresh blob URL and finish
 * with the same wait for painting, so that their difference is the paginator's own work. The
 * element and the frame live in module variables, because each round first clears away what the
 * round before left.
 */
import '../../paginator'
import type { Bench } from '../../../../scripts/bench/bench'
import type { Paginator } from '../element'

const WIDTH = 390
const HEIGHT = 800
const GAP = 40
const TEXT = Array.from({ length: 480 }, (_, p) => `<p>${`Word ${p} of many. `.repeat(26)}</p>`)
const STYLE = 'body { font: 18px/1.8 serif; margin: 0 } p { margin: 0 0 1em }'
/**
 * Columns of 350 and gaps of 40 repeat every 390 pixels, exactly one screen, with half a gap on
 * either side.
 */
const PAGES = `html { box-sizing: border-box; width: ${WIDTH}px; height: ${HEIGHT}px; overflow: hidden;
  padding: 0 ${GAP / 2}px; column-width: ${WIDTH - GAP}px; column-gap: ${GAP}px; column-fill: auto }`

let paginator: Paginator | undefined
let frame: HTMLIFrameElement | undefined

/** From asking for a long chapter to its first page on screen, beside a bare frame with the same columns. */
export const firstPage: Bench = {
  name: 'first page of a 200 KB chapter',
  rounds: 8,
  async ours() {
    paginator?.destroy()
    paginator?.remove()
    paginator = document.createElement('tessary-paginator') as Paginator
    // The event carries a resolve function that has to be called; here nothing needs preparing, so
    // it is answered at once.
    paginator.addEventListener('prepare-view', (event) => (event as CustomEvent).detail.resolve())
    Object.assign(paginator.style, { width: `${WIDTH}px`, height: `${HEIGHT}px` })
    document.body.append(paginator)
    paginator.setAttribute('max-column-count', '1')
    paginator.setAttribute('gap', `${(GAP / WIDTH) * 100}%`)
    paginator.setStyles(['', STYLE])
    paginator.open({ sections: [{ load: () => pageUrl('') }], resolveHref: () => null })
    await paginator.goTo({ index: 0 })
    await painted()
  },
  async bare() {
    frame?.remove()
    frame = document.createElement('iframe')
    Object.assign(frame.style, { width: `${WIDTH}px`, height: `${HEIGHT}px`, border: '0' })
    const loaded = new Promise((resolve) => frame!.addEventListener('load', resolve))
    frame.src = pageUrl(STYLE + PAGES)
    document.body.append(frame)
    await loaded
    // Reading the scroll width forces the layout of all columns, and the frame then grows to hold
    // them.
    frame.style.width = `${frame.contentDocument!.documentElement.scrollWidth}px`
    await painted()
  },
  async teardown() {
    paginator?.destroy()
    paginator?.remove()
    frame?.remove()
  },
}

function pageUrl(css: string): string {
  const page = `<!doctype html><title>Chapter</title><style>${css}</style>${TEXT.join('')}`
  return URL.createObjectURL(new Blob([page], { type: 'text/html' }))
}

/**
 * A frame callback runs before its frame is painted, so only the second one shows that the first
 * has been through.
 */
async function painted(): Promise<void> {
  for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame)
}
