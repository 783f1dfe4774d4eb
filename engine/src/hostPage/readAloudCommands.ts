import { page, shownChapters } from '../controller/page'
import {
  ttsCurrentInfo,
  ttsFromCfi,
  ttsGoToSection,
  ttsHere,
  ttsHighlightByCfi,
  ttsNext,
  ttsNextSection,
  ttsPrepare,
  ttsPrev,
  ttsPrevSection,
  ttsSectionIndex,
  ttsSentenceList,
  ttsStop,
} from '../controller/readAloud'
import { wait } from '../paginator/animation'
import type { TtsSentenceInfo } from '../protocol'
import { reply } from './app'
import type { CommandTable } from './commands'

/** Longest time for which a chapter that loads holds up the next request. */
const LONGEST_STEP_MS = 10_000

/** Requests may come without their data, which then counts as 0. */
export const readAloudCommands = inTurn({
  ttsGetSentence: (request) => sendCurrent(request?.reqId),
  ttsCurrentDetail: (request) => sendCurrent(request?.reqId),
  ttsSentenceList: (request) =>
    reply('onTtsSentenceList', {
      reqId: request?.reqId ?? 0,
      sectionIndex: ttsSectionIndex(),
      sentences: hasChapter() ? ttsSentenceList() : [],
    }),
  ttsPrepareNext: (request) =>
    reply('onTtsPrepare', {
      reqId: request?.reqId ?? 0,
      text: (hasChapter() && ttsPrepare()) || '',
    }),
  ttsNextSentence: () => step(ttsNext),
  ttsPrevSentence: () => step(ttsPrev),
  ttsNextSection: () => step(ttsNextSection),
  ttsPrevSection: () => step(() => ttsPrevSection(true)),
  ttsGoToSection: (place) => step(() => ttsGoToSection(place?.sectionIndex ?? 0)),
  ttsFromCfi: ({ cfi }) => step(() => ttsFromCfi(cfi)),
  ttsHere: () => step(ttsHere),
  ttsHighlightByCfi: ({ cfi }) => void (hasChapter() && ttsHighlightByCfi(cfi)),
  ttsStop: () => void (hasChapter() && ttsStop()),
} satisfies Partial<CommandTable>)

/**
 * Runs the commands one after another: two steps at the end of a chapter would both begin the next
 * one, and a stop would be lost.
 */
function inTurn<Table extends Partial<CommandTable>>(table: Table): Table {
  let last: Promise<unknown> = Promise.resolve()
  const entries = Object.entries(table).map(([name, answer]) => [
    name,
    (data: never) => {
      const result = last.then(() => answer(data))
      last = Promise.race([result.catch(() => undefined), wait(LONGEST_STEP_MS)])
      return result
    },
  ])
  return Object.fromEntries(entries)
}

/**
 * Moves to a sentence and replies with it; the reply is empty when there is none, as after the
 * book's last.
 */
async function step(move: () => string | Promise<string>): Promise<void> {
  const text = hasChapter() ? await move() : ''
  if (text) sendCurrent(0)
  else reply('onTtsSentence', { reqId: 0, ...noSentence() })
}

function sendCurrent(reqId: number | undefined): void {
  const sentence = hasChapter() ? ttsCurrentInfo() : noSentence()
  reply('onTtsSentence', { reqId: reqId ?? 0, ...sentence })
}

function noSentence(): TtsSentenceInfo {
  return { text: '', cfi: null, sectionIndex: ttsSectionIndex(), sentenceIndex: -1 }
}

function hasChapter(): boolean {
  return page.view !== undefined && shownChapters().length > 0
}
