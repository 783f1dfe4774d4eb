import { trimToWords } from '../../utils/text/findPassage'
import { countWords } from '../parse/selectionKind'
import { coreRoleChildren } from './grammarRoles'
import type { GrammarNode, GrammarRole } from './grammarTree'

/** One shaded stretch of the sentence. */
export interface GrammarSpan {
  key: string
  start: number
  end: number
  text: string
  role: GrammarRole
  label: string | null
  /** The model was unsure of it. */
  low: boolean
  /** Short enough to be kept on one line. */
  atomic: boolean
  /** The `spanKey` of the top-level node that it belongs to. */
  blockKey: string
}

const ATOMIC_SPAN_MAX_WORDS = 4
const COORDINATOR_PATTERN = /^(?:and|or|but|nor|so|yet|for)$/i

export function spanKey({ start, end }: { start: number; end: number }): string {
  return `${start}-${end}`
}

/** The shaded stretches in sentence order: top-level nodes, split around their core children. */
export function buildGrammarSpans(sentence: string, tree: GrammarNode): GrammarSpan[] {
  return tree.children.flatMap((block) => {
    const piece = (node: GrammarNode, from: number, to: number) =>
      spanPiece(sentence, node, from, to, spanKey(block))
    const spans: (GrammarSpan | null)[] = []
    let cursor = block.start
    for (const child of coreRoleChildren(block)) {
      spans.push(piece(block, cursor, child.start), piece(child, child.start, child.end))
      cursor = child.end
    }
    return [...spans, piece(block, cursor, block.end)].filter((span) => span !== null)
  })
}

/** The top-level nodes that have parts of their own to show. */
export function expandableSpanKeys(tree: GrammarNode): Set<string> {
  return new Set(tree.children.filter((block) => block.children.length > 0).map(spanKey))
}

/** The sentence as spans and the plain text between them. */
export function segmentTextBySpans(
  sentence: string,
  spans: GrammarSpan[],
): (GrammarSpan | string)[] {
  const segments: (GrammarSpan | string)[] = []
  let cursor = 0
  for (const span of spans) {
    segments.push(sentence.slice(cursor, span.start), span)
    cursor = span.end
  }
  return [...segments, sentence.slice(cursor)].filter(Boolean)
}

/** Null for a stretch that holds only punctuation or a lone conjunction. */
function spanPiece(
  sentence: string,
  node: GrammarNode,
  from: number,
  to: number,
  blockKey: string,
): GrammarSpan | null {
  const { role, label, confidence } = node
  const words = trimToWords(sentence, { start: from, end: to })
  if (!role || !words) return null
  const { start, end } = words
  const text = sentence.slice(start, end)
  if (COORDINATOR_PATTERN.test(text)) return null
  return {
    key: `${spanKey(node)}:${spanKey({ start, end })}`,
    start,
    end,
    text,
    role,
    label,
    low: confidence <= 0.5,
    atomic: countWords(text) <= ATOMIC_SPAN_MAX_WORDS,
    blockKey,
  }
}
