import { STOP_CONTEXT_LENGTH, shouldBreakAfterPeriod } from '../sentence/fullStop'
import { isBlank } from '../shared/text/blankText'
import { withoutSoftHyphens } from '../shared/text/softHyphens'
import { type SpokenText, spokenTextsOf } from './spokenTexts'

/** Kept as bare points: a live range for every sentence would slow down each change of the page. */
export interface SpokenSentence {
  start: TextPoint
  end: TextPoint
  /** As the document has it, white space included, but without soft hyphens and with a space where only a break parts words. */
  text: string
}

export interface TextPoint {
  node: Text
  offset: number
}

/** A point by the index of its text in the list of spoken texts. */
interface ListPoint {
  index: number
  offset: number
}

const HARD_TERMINATORS = '!?。！？'
const QUOTES = /["'“”‘’]/

/** Cuts a chapter into sentences, no further than it is asked for them. */
export function* sentencesOf(doc: Document): Generator<SpokenSentence> {
  const texts = spokenTextsOf(doc)
  const textBefore = new Map<Element, string>()
  let start: ListPoint | undefined

  for (const [index, { node, block }] of texts.entries()) {
    const previous = texts[index - 1]
    if (start && previous?.block !== block) {
      yield* sentenceBetween(texts, start, { index: index - 1, offset: previous!.node.length })
      start = undefined
    }
    start ??= { index, offset: 0 }
    const before = textBefore.get(block) ?? ''
    for (const offset of cutsIn(texts, index, before)) {
      yield* sentenceBetween(texts, start, { index, offset })
      start = { index, offset }
    }
    textBefore.set(block, (before + node.data).slice(-STOP_CONTEXT_LENGTH))
    if (start.index === index && start.offset === node.length) start = undefined
  }
  if (start) {
    yield* sentenceBetween(texts, start, {
      index: texts.length - 1,
      offset: texts.at(-1)!.node.length,
    })
  }
}

/** One sentence, or none when there is nothing to say between the two points. */
function* sentenceBetween(
  texts: SpokenText[],
  start: ListPoint,
  end: ListPoint,
): Generator<SpokenSentence> {
  let text = ''
  for (let index = start.index; index <= end.index; index += 1) {
    const { node, followsBreak } = texts[index]!
    const piece = node.data.slice(
      index === start.index ? start.offset : 0,
      index === end.index ? end.offset : undefined,
    )
    const joinsWords = followsBreak && !isBlank(text.at(-1)) && !isBlank(piece[0])
    text += joinsWords ? ` ${piece}` : piece
  }
  if (!text.trim()) return
  yield {
    start: { node: texts[start.index]!.node, offset: start.offset },
    end: { node: texts[end.index]!.node, offset: end.offset },
    text: withoutSoftHyphens(text),
  }
}

/** The offsets in one text at which sentences end, closing quotes included. */
function* cutsIn(texts: SpokenText[], index: number, textBefore: string): Generator<number> {
  const text = texts[index]!.node.data
  for (let offset = 0; offset < text.length; offset += 1) {
    const character = text[offset]!
    const ends =
      character === '.'
        ? endsSentence(
            textBefore + text.slice(Math.max(0, offset + 1 - STOP_CONTEXT_LENGTH), offset + 1),
            textAfter(texts, index, offset + 1),
          )
        : HARD_TERMINATORS.includes(character)
    if (!ends) continue
    let end = offset + 1
    while (end < text.length && QUOTES.test(text[end]!)) end += 1
    yield end
    offset = end - 1
  }
}

/** Full stops inside numbers, URLs and abbreviations have neither space nor quote behind them. */
function endsSentence(before: string, after: string): boolean {
  if (after && !/^["'“”‘’\s]/.test(after)) return false
  return shouldBreakAfterPeriod(before.slice(-STOP_CONTEXT_LENGTH), after)
}

/** What follows in the same block, up to the next words. */
function textAfter(texts: SpokenText[], index: number, offset: number): string {
  const { node, block } = texts[index]!
  let after = node.data.slice(offset)
  for (let next = index + 1; texts[next]?.block === block; next += 1) {
    if (after.trimStart().length >= STOP_CONTEXT_LENGTH) break
    after += texts[next]!.node.data
  }
  return after
}
