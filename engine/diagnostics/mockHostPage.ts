/** Runs the page controller without the app: mock query, mock bridge, a few buttons. */
import { wait } from '../src/paginator/animation'
import type { Annotation, View } from '../src/view'

/** What the page controller puts on the window once it has started. */
interface ControllerGlobals {
  /**
   * Nothing here exists until `../src/book` has run, so each member is optional and each caller
   * below uses `?.` and accepts that nothing may happen.
   */
  reader?: { view?: View; renderAnnotation(list: Annotation[]): Promise<void> }
  prevPage?(): void
  nextPage?(): void
  goToPercent?(fraction: number): void
}

/**
 * Each top-level key becomes one query parameter holding JSON, so `style` travels as a single
 * parameter and not as twenty.
 */
const MOCK_QUERY = {
  importing: false,
  url: '../books/moby-dick.epub',
  initialCfi: 'epubcfi(/6/14!/4,/2[CHP4]/1:1,/16/1:43)',
  style: {
    fontSize: 1.4,
    fontName: 'book',
    fontPath: '',
    fontWeight: 400,
    letterSpacing: 0,
    spacing: 1.5,
    paragraphSpacing: 1,
    textIndent: 2,
    fontColor: '#111111ff',
    backgroundColor: '#fefefeff',
    topMargin: 20,
    bottomMargin: 50,
    sideMargin: 15,
    justify: true,
    hyphenate: true,
    pageTurnStyle: 'slide',
    maxColumnCount: 1,
    writingMode: 'auto',
    backgroundImage: 'none',
    allowScript: true,
  },
  readingRules: { convertChineseMode: 'none', bionicReadingMode: false },
}

const SAMPLE_ANNOTATIONS = [
  {
    id: 1,
    type: 'highlight',
    value: 'epubcfi(/6/14!/4,/10/1:0,/16/1:12)',
    color: 'blue',
    note: 'this is',
  },
]

/**
 * Its spine step is 6 and that of `initialCfi` is 14, so going here leaves the chapter in which
 * the book opens.
 */
const OTHER_CHAPTER_CFI = 'epubcfi(/6/6!/4/2[pgepubid00003],/16/1:223,/20/7:170)'

const controller = globalThis as ControllerGlobals

console.log('[debug]', navigator.userAgent)
// `url` is among the parameters that the reload adds, so the second load takes the first branch
// and the page does not reload for ever.
if (new URLSearchParams(location.search).has('url')) void startMockHost()
else reloadWithMockQuery()

function reloadWithMockQuery(): void {
  // Strings are encoded too, so `bookUrl`-like values keep their quotes: `false` stays `false`,
  // but `url` becomes `"../books/moby-dick.epub"`.
  const entries = Object.entries(MOCK_QUERY).map(([name, value]) => [name, JSON.stringify(value)])
  // `replace` keeps the bare address out of the history; otherwise Back would land on it and be
  // sent forward again.
  location.replace(`${location.pathname}?${new URLSearchParams(entries)}`)
}

async function startMockHost(): Promise<void> {
  // Functions of a module are not global, so those meant for the console or the engine have to be
  // put on the window.
  Object.assign(window, { hostBridge: { callHandler }, setTranslationMode, testCFIPreservation })
  wireControls()
  // Loading the module opens the book, so the bridge has to be there first.
  await import('../src/book')
  // The import resolves when the module has been evaluated, which need not mean that a chapter is
  // shown. If there is still no reader after this second, the annotations are skipped without an
  // error.
  await wait(1000)
  await controller.reader?.renderAnnotation(SAMPLE_ANNOTATIONS)
}

async function callHandler(name: string, data?: unknown): Promise<string | null> {
  console.log(name, data)
  // The prefix makes a translated passage easy to tell from its source; other calls get null.
  return name === 'translateText' ? `TRANS: ${data}` : null
}

function wireControls(): void {
  const onClick = (selector: string, listener: (button: HTMLElement) => void) => {
    for (const button of document.querySelectorAll<HTMLElement>(selector)) {
      button.addEventListener('click', () => listener(button))
    }
  }
  // The controller's functions are looked up at the click, because they do not exist yet when the
  // buttons are wired.
  onClick('#prev', () => controller.prevPage?.())
  onClick('#next', () => controller.nextPage?.())
  onClick('#half', () => controller.goToPercent?.(0.5))
  onClick('[data-mode]', ({ dataset }) => setTranslationMode(dataset.mode!))
  onClick('#test-cfi', testCFIPreservation)
}

function setTranslationMode(mode: string): void {
  const view = controller.reader?.view
  if (!view) {
    console.warn('Translation mode not available')
    return
  }
  // Not awaited, so the log line below does not mean that the translations are in the text.
  void view.setTranslationMode(mode)
  console.log('Translation mode set to:', mode)
}

/** Shows whether the reading position survives the translations that are inserted around it. */
async function testCFIPreservation(): Promise<void> {
  const result = document.getElementById('cfi-result')!
  const view = controller.reader?.view
  result.textContent = view ? '' : 'View not ready'
  if (!view) return

  const reportPosition = (label: string) => {
    const cfi = view.lastLocation?.cfi
    result.append(`${label}: ${cfi}`, document.createElement('br'))
    return cfi
  }
  try {
    const before = reportPosition('Before')
    setTranslationMode('bilingual')
    // `setTranslationMode` returns at once, so this wait is what gives the translations time to
    // arrive.
    await wait(2000)
    const after = reportPosition('After')
    await view.goTo(OTHER_CHAPTER_CFI)
    await wait(1000)
    const final = reportPosition('Final')
    // The last position lies in another chapter, so it must exist but is not compared.
    if (!before || !after || !final) return
    const verdict = result.appendChild(document.createElement('span'))
    verdict.textContent = `CFI Stable: ${before === after}`
    verdict.style.color = before === after ? 'green' : 'orange'
  } catch (error) {
    result.textContent = `Error: ${(error as Error).message}`
    console.error('CFI test error:', error)
  }
}
