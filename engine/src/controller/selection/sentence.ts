import { textWithHiddenNoteMarks } from '../../footnotes/noteMarks'
import { getSentenceRangeOffsets } from '../../sentence'
import { SNAPSHOT_BLOCK_RE, snapshotBlockOf } from '../../shared/text/contextSnapshot'
import { type LineBreak, lineBreaksIn, writeLineBreaks } from '../../shared/text/lineBreaks'
import { rangeFromTextOffsets, resolveSelectionOffsets } from '../../shared/text/textOffsets'

/** The paragraph around a range: the text in which its sentence is looked for. */
export function getContextRoot(range: Range): Element {
  const doc = range.startContainer.ownerDocument!
  return snapshotBlockOf(range, doc) ?? doc.body
}

/** The text of a paragraph as its sentences run, with the place of a range in it. */
interface ParagraphText {
  text: string
  start: number
  end: number
  /** Those of its line ends that the element's own text lacks. */
  breaks: LineBreak[]
}

export function paragraphAround(range: Range, root = getContextRoot(range)): ParagraphText {
  const { selStart, selEnd } = resolveSelectionOffsets(root, range)
  const breaks = lineBreaksIn(root)
  return {
    text: writeLineBreaks(sentenceText(root), breaks),
    start: selStart + breaks.filter(({ place }) => place <= selStart).length,
    end: selEnd + breaks.filter(({ place }) => place < selEnd).length,
    breaks,
  }
}

/**
 * Letter for letter what the element holds. A line end would end a sentence, but
 * in the source of most books it is a mere space; between the paragraphs of a longer text it is not.
 */
function sentenceText(root: Element): string {
  const { whiteSpace = '' } = root.ownerDocument.defaultView?.getComputedStyle(root) ?? {}
  const inner = Array.from(root.querySelectorAll('*'))
  const keepsLines =
    /pre|break-spaces/.test(whiteSpace) ||
    inner.some(({ tagName }) => SNAPSHOT_BLOCK_RE.test(tagName.toUpperCase()))
  const text = textWithHiddenNoteMarks(root)
  return keepsLines ? text : text.replaceAll('\n', ' ')
}

/** The sentence in which a range begins, within its paragraph. */
export function sentenceAround(range: Range, root = getContextRoot(range)): Range | null {
  const { text, start, breaks } = paragraphAround(range, root)
  const sentence = getSentenceRangeOffsets(text, start)
  if (!sentence) return null
  const ownOffset = (offset: number) =>
    offset - breaks.filter(({ place }, i) => place + i < offset).length
  return rangeFromTextOffsets(root, ownOffset(sentence.start), ownOffset(sentence.end))
}
