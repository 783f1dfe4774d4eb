import type { HighlightColor } from '../../../engine/src/protocol'
import {
  addHighlight,
  db,
  getHighlights,
  removeHighlight,
  updateHighlightColor,
  writeForBook,
} from '../../db/database'
import type { ReaderCommands } from '../host/bridge'

/** A book's highlights: each change is stored first and then drawn by the page. */
export function bookHighlights(bookId: number, commands: ReaderCommands) {
  /** Older data can hold one range several times. */
  async function idsAt(cfiRange: string): Promise<number[]> {
    const all = await getHighlights(bookId)
    return all.filter((highlight) => highlight.cfiRange === cfiRange).map(({ id }) => id)
  }

  return {
    async load(): Promise<void> {
      const all = await getHighlights(bookId)
      commands.loadHighlights(all.map(({ cfiRange, color }) => ({ cfi: cfiRange, color })))
    },

    /** A range that is highlighted already only changes its colour. */
    async add(cfiRange: string, text: string, color: HighlightColor): Promise<void> {
      await writeForBook(bookId, [db.epubHighlights], async () => {
        const ids = await idsAt(cfiRange)
        for (const id of ids) await updateHighlightColor(id, color)
        if (!ids.length) await addHighlight({ bookId, cfiRange, text, note: '', color })
      })
      commands.addHighlight(cfiRange, color)
    },

    async recolor(cfiRange: string, color: HighlightColor): Promise<void> {
      for (const id of await idsAt(cfiRange)) await updateHighlightColor(id, color)
      commands.updateHighlightColor(cfiRange, color)
    },

    async remove(cfiRange: string): Promise<void> {
      for (const id of await idsAt(cfiRange)) await removeHighlight(id)
      commands.removeHighlight(cfiRange)
    },
  }
}
