/*
 * Maps the command names of the protocol to the functions that carry them out, and runs them as
 * messages arrive from the parent window. Most entries pass the data straight to a controller or
 * mark function; a few adapt it or also set state on `page`. Commands do not wait for each other
 * here; only those for reading aloud bring a queue of their own.
 */
import { addBookmark, loadBookmarks, removeBookmark } from '../controller/annotations/bookmarks'
import {
  addHighlight,
  loadHighlights,
  removeHighlight,
  updateHighlightColor,
} from '../controller/annotations/highlights'
import { hideLookupHighlight, showLookupHighlight } from '../controller/annotations/lookupHighlight'
import { closeFootNote } from '../controller/footnoteDialog'
import { sendCurrentLocation } from '../controller/locationReports'
import { goToCfi, goToHref, nextPage, prevPage } from '../controller/navigation'
import { page } from '../controller/page'
import { forgetWords } from '../controller/selection/openWords'
import { clearNativeSelection, clearSelection } from '../controller/selection/payload'
import { changeStyle } from '../controller/styles/styling'
import { applyWordGlosses, setWordwise } from '../marks/glosses'
import {
  applyTierColors,
  applyTierVariants,
  clearTierColors,
  setTierGate,
  setTierIntent,
  setTierTheme,
} from '../marks/tierColors'
import { applyWordMarks, clearWordMarks } from '../marks/wordMarks'
import type { CommandMessage, Commands } from '../protocol'
import { readAloudCommands } from './readAloudCommands'
import { sendSectionText } from './textReports'

/**
 * Requires a handler for each name in `Commands`, so a command added to the protocol does not
 * compile until it is handled here.
 */
export type CommandTable = { [Name in keyof Commands]: (data: Commands[Name]) => unknown }

const commands: CommandTable = {
  prevPage,
  nextPage,
  goToCfi,
  goToHref,
  getCurrentLocation: sendCurrentLocation,
  closeNote: () => page.note && closeFootNote(),
  // The inner call reaches the imported function, not this method. The root of the host page takes
  // the same background; a style without one leaves it as it was.
  changeStyle(style) {
    changeStyle(style)
    if (style.backgroundColor) {
      document.documentElement.style.backgroundColor = style.backgroundColor
    }
  },
  showContent: () => undefined,

  markWords: applyWordMarks,
  clearWordMarks,
  markTierColors: applyTierColors,
  setTierGate,
  clearTierColors,
  setTierTheme,
  tierVariants: applyTierVariants,
  tierIntent: (isExpected) => setTierIntent(Boolean(isExpected)),
  wordGlosses: applyWordGlosses,
  setWordwise,

  clearSelection,
  clearNativeSelection,
  // With the card gone its words are forgotten too; missing data counts as hidden.
  setCardVisible(isVisible) {
    page.cardVisible = Boolean(isVisible)
    if (!isVisible) forgetWords()
  },
  setTapLookup(isOn) {
    page.looksUpTaps = isOn
  },
  showLookupHighlight,
  hideLookupHighlight,
  loadHighlights,
  addHighlight,
  updateHighlightColor,
  removeHighlight,
  loadBookmarks,
  addBookmark,
  removeBookmark,

  getSectionText: sendSectionText,
  ...readAloudCommands,
}

/** Carries out what the app asks for; a command that fails stops nothing but itself. */
export function answerCommands(): void {
  window.addEventListener('message', async ({ source, data }: MessageEvent<CommandMessage>) => {
    // `hasOwn` keeps inherited names such as `toString` from passing as commands, and `?.` lets
    // messages with null data fall through.
    if (source !== window.parent || !Object.hasOwn(commands, data?.type)) return
    try {
      // The `await` brings rejected promises into the same `catch` as thrown errors; the app gets
      // no message about either.
      await (commands[data.type] as (data: unknown) => unknown)(data.data)
    } catch (error) {
      console.error(`The command ${data.type} failed:`, error)
    }
  })
}
