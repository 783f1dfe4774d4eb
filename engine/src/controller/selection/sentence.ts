import { getSentenceRangeOffsets } from '../../sentence'
import { snapshotBlockOf } from '../../shared/contextSnapshot'
import { rangeFromTextOffsets, resolveSelectionOffsets } from '../../shared/textOffsets'

/** The paragraph around a range: the text in which its sentence is looked for. */
export function getContextRoot(range: Range): Element {
  const doc = range.startContainer.ownerDocument!
  return snapshotBlockOf(range, doc) ?? doc.body
}

/** The sentence in which a range begins, within its paragraph. */
export function sentenceAround(range: Range, root = getContextRoot(range)): Range | null {
  const { selStart } = resolveSelectionOffsets(root, range)
  const offsets = getSentenceRangeOffsets(root.textContent, selStart)
  return offsets ? rangeFromTextOffsets(root, offsets.start, offsets.end) : null
}
