import { onDocumentReady, waitForColors } from '../marks/chapterHooks'
import { applyWordGlosses, setWordwise } from '../marks/glosses'
import * as tierColors from '../marks/tierColors'
import { applyWordMarks, clearWordMarks } from '../marks/wordMarks'
import { page as globals } from '../view/pageGlobals'
import { annotations, annotationsByValue } from './annotations/annotationStore'
import { addAnnotation, removeAnnotation, renderAnnotations } from './annotations/annotations'
import * as bookmarks from './annotations/bookmarks'
import * as highlights from './annotations/highlights'
import { hideLookupHighlight, showLookupHighlight } from './annotations/lookupHighlight'
import { readingFeatures } from './chapters'
import { refreshToc } from './contents'
import { closeFootNote, isFootNoteOpen } from './footnoteDialog'
import { footnoteSelection } from './footnoteView'
import { sendCurrentLocation } from './locationReports'
import {
  goToCfi,
  goToHref,
  goToPercent,
  nextPage,
  nextSection,
  prevPage,
  prevSection,
} from './navigation'
import { page } from './page'
import * as readAloud from './readAloud'
import { search } from './search'
import { clearNativeSelection, clearSelection, handleSelection } from './selection/payload'
import { getChapterContent, getChapterContentByHref, getPreviousContent } from './shownText'
import { changeStyle } from './styles/styling'

/** The part of the controller that is a global of the page. */
const reader = {
  get view() {
    return page.view
  },
  get index() {
    return page.chapter?.index
  },
  annotations,
  annotationsByValue,
  renderAnnotation: renderAnnotations,
}

/**
 * Makes the controller's functions globals of the page: for the view and the renderers, which run
 * without it too, and for pages that show a book without the app.
 */
export function installPageFunctions(): void {
  Object.assign(globals, {
    reader,
    __nuvikDocReady: onDocumentReady,
    __nuvikDocGate: waitForColors,
    prevPage,
    nextPage,
    prevSection,
    nextSection,
    goToCfi,
    goToHref,
    goToPercent,
    changeStyle,
    readingFeatures,
    sendCurrentLocation,
    refreshToc,
    addAnnotation,
    removeAnnotation,
    renderAnnotations,
    ...highlights,
    ...bookmarks,
    showLookupHighlight,
    hideLookupHighlight,
    ...readAloud,
    search,
    applyWordMarks,
    clearWordMarks,
    ...tierColors,
    setWordwise,
    applyWordGlosses,
    clearSelection,
    clearNativeSelection,
    showContextMenu,
    isFootNoteOpen,
    closeFootNote,
    theChapterContent: getChapterContent,
    previousContent: getPreviousContent,
    getChapterContentByHref,
    // The renderer asks whether text is selected; that is only ever the case in a chapter.
    getSelection: getSelectedRange,
  })
}

function getSelectedRange(): Range | null {
  const selection = page.chapter?.doc.getSelection()
  return selection?.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : null
}

function showContextMenu(): void {
  const { view, chapter } = page
  if (isFootNoteOpen()) footnoteSelection()
  else if (view && chapter) handleSelection(view, chapter.doc, chapter.index)
}
