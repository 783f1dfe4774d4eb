import { markWordsInNote } from '../marks/wordMarks'
import type { ReaderStyle } from '../protocol'
import type { SectionDocument } from '../shared/renderer'
import { View } from '../view'
import { footnoteDialog, openFootNote } from './footnoteDialog'
import { listenForKeys } from './keys'
import { page } from './page'
import { setSelectionHandler } from './selection/handler'
import { clearSelection, handleSelection } from './selection/payload'
import { readingFeaturesDocHandler } from './styles/readingFeatures'
import { getCSS, getFontCSS } from './styles/readingStyles'
import { addStyleClasses } from './styles/styleClasses'

const LAYOUT = {
  flow: 'scrolled',
  gap: '5%',
  'top-margin': '0px',
  'bottom-margin': '0px',
}

/** Puts the view of a note into the footnote dialog, which opens once the note is there. */
export function replaceFootnote(view: View): void {
  const dialog = footnoteDialog()
  const main = dialog?.querySelector('main')
  if (!dialog || !main) return
  clearSelection()
  for (const old of main.children) if (old instanceof View) old.close()
  main.replaceChildren(view)
  page.note = view
  view.addEventListener('load', (event) => {
    const { doc, index } = (event as CustomEvent<SectionDocument>).detail
    setSelectionHandler(view, doc, index)
    listenForKeys(doc)
    addStyleClasses(doc)
    readingFeaturesDocHandler(doc)
    // Taps on any other document close the dialog.
    Object.assign(doc, { __isFootNote: true })
    // Not before the tap that asked for the note is over.
    setTimeout(() => {
      if (page.note !== view) return
      openFootNote(dialog)
      markWordsInNote()
    })
  })
  for (const [name, value] of Object.entries(LAYOUT)) view.renderer.setAttribute(name, value)
  const style = footnoteStyle(page.style)
  view.renderer.setStyles?.([getFontCSS(style), getCSS(style)])
  dialog.style.backgroundColor = `${page.style.backgroundColor?.slice(0, 7)}33`
}

/** Reports what is selected in the note. */
export function footnoteSelection(): void {
  for (const { doc, index } of page.note?.renderer.getContents() ?? []) {
    if (index !== undefined) handleSelection(page.note!, doc, index)
  }
}

/** The note keeps its own weight and spacing, and the page shows through it. */
function footnoteStyle(style: Partial<ReaderStyle>): Partial<ReaderStyle> {
  const { fontWeight, paragraphSpacing, backgroundImage, selectionHighlight, ...kept } = style
  return { ...kept, backgroundColor: 'transparent', justify: true, hyphenate: true }
}
