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
import { getToc, refreshToc } from './contents'
import { closeFootNote, isFootNoteOpen } from './footnoteDialog'
import { footnoteSelection } from './footnoteView'
import { sendCurrentLocation } from './locationReports'
import {
  back,
  forward,
  goToCfi,
  goToHref,
  goToPercent,
  nextPage,
  nextSection,
  prevPage,
  prevSection,
} from './navigation'
import { open } from './opening'
import { page } from './page'
import * as readAloud from './readAloud'
import { clearSearch, search } from './search'
import {
  clearNativeSelection,
  clearSelection,
  getSelectionRange,
  handleSelection,
} from './selection/payload'
import {
  getChapterContent,
  getChapterContentByHref,
  getExposureInfo,
  getPreviousContent,
  getSectionText,
} from './shownText'
import { changeStyle } from './styles/styling'
import { pullUp } from './taps'
import { wireView } from './viewEvents'

/** The part of the controller that is a global of the page. */
const reader = {
  get view() {
    return page.view
  },
  get index() {
    return page.chapter?.index
  },
  get toc() {
    return getToc()
  },
  annotations,
  annotationsByValue,
  /** For a page that has the book's file and names none in its URL. */
  open: (file: File, cfi?: string | null) => open(file, { initialCfi: cfi, style: page.style }),
  setView: wireView,
  renderAnnotation: renderAnnotations,
  addAnnotation,
  removeAnnotation,
  showContextMenu: reportSelection,
  readingFeatures,
  getChapterContent,
  getChapterContentByHref,
  getPreviousContent,
  getSelection: getSelectedRange,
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
    __nuvikGetSectionText: getSectionText,
    __nuvikGetExposureInfo: getExposureInfo,
    prevPage,
    nextPage,
    prevSection,
    nextSection,
    goToCfi,
    goToHref,
    goToPercent,
    back,
    forward,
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
    clearSearch,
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
    pullUp,
    theChapterContent: getChapterContent,
    previousContent: getPreviousContent,
    getChapterContentByHref,
    // The renderer asks whether text is selected; that is only ever the case in a chapter.
    getSelection: getSelectedRange,
  })
}

function getSelectedRange(): Range | null {
  return getSelectionRange(page.chapter?.doc.getSelection() ?? null)
}

function showContextMenu(): void {
  if (isFootNoteOpen()) footnoteSelection()
  else reportSelection()
}

/** Reports what is selected in the chapter being read. */
function reportSelection(): string | undefined {
  const { view, chapter } = page
  return view && chapter && handleSelection(view, chapter.doc, chapter.index)
}
