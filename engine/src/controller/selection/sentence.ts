import { textWithHiddenNoteMarks } from '../../footnotes/noteMarks'
import { getSentenceRangeOffsets } from '../../sentence'
import { SNAPSHOT_BLOCK_RE, snapshotBlockOf } from '../../shared/text/contextSnapshot'
import { rangeFromTextOffsets, resolveSelectionOffsets } from '../../shared/text/textOffsets'

/** The paragraph around a range: the text in which its sentence is looked for. */
export function getContextRoot(range: Range): Element {
  const doc = range.startContainer.ownerDocument!
  return snapshotBlockOf(range, doc) ?? doc.body
}

/**
 * The text of a paragraph as its sentences run, letter for letter. A line end would end a sentence, but
 * in the source of most books it is a mere space; between the paragraphs of a longer text it is not.
 */
export function sentenceText(root: Element): string {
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
  const { selStart } = resolveSelectionOffsets(root, range)
  const offsets = getSentenceRangeOffsets(sentenceText(root), selStart)
  return offsets ? rangeFromTextOffsets(root, offsets.start, offsets.end) : null
}
