import type { ReadingRules } from '../protocol'
import type { SectionDocument } from '../shared/renderer'
import { listenForKeys } from './keys'
import { page } from './page'
import { setSelectionHandler } from './selection/handler'
import { applyCodeHighlighting } from './styles/codeHighlighter'
import { markCoverImages } from './styles/covers'
import { markDarkDrawings } from './styles/darkDrawings'
import { loadFontInDoc } from './styles/fonts'
import { readingFeaturesDocHandler, setReadingRules } from './styles/readingFeatures'
import { addStyleClasses } from './styles/styleClasses'
import { keepTabOnPage } from './tabStops'
import { listenForWheel } from './wheel'

const withFont = new WeakSet<Document>()

/** A neighbour is prepared out of sight, so that nothing changes when it comes on screen. */
export function onPreviewLoad({ doc, index }: SectionDocument): void {
  prepare(doc, index)
  const { view } = page
  // In scrolled flow it can be read already.
  if (view?.renderer.scrolled) setSelectionHandler(view, doc, index)
}

/** A chapter has become the one being read. */
export function onChapterLoad({ doc, index }: SectionDocument): void {
  page.chapter = { doc, index }
  if (page.view) setSelectionHandler(page.view, doc, index)
  prepare(doc, index)
  keepTabOnPage(doc)
}

function prepare(doc: Document, index: number): void {
  markCoverImages(doc, index)
  addStyleClasses(doc)
  void markDarkDrawings(doc)
  listenForKeys(doc)
  listenForWheel(doc)
  readingFeaturesDocHandler(doc)
  if (!withFont.has(doc)) {
    withFont.add(doc)
    void loadFontInDoc(page.style, doc)
  }
  highlightCode(doc)
}

/** Colours program listings when the style asks for it. */
export function highlightCode(doc: Document): void {
  const { codeHighlightTheme: theme } = page.style
  if (theme && theme !== 'off') void applyCodeHighlighting(theme, doc)
}

/** Adapts the current chapter's text to a change of the reading rules. */
export async function readingFeatures(rules: ReadingRules = {}): Promise<void> {
  await setReadingRules(rules)
  if (page.chapter) readingFeaturesDocHandler(page.chapter.doc)
}
