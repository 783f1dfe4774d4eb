import { collapseSpaces } from '../../utils/text/collapseSpaces'
import { hasSubjectAndPredicate, isCoreRoleNode } from './grammarRoles'
import type { GrammarAnalysis, GrammarNode } from './grammarTree'

/**
 * Each main clause without its modifiers, for a sentence that has several. Empty wherever the
 * grouping is in doubt: a wrong trunk misleads more than none.
 */
export function clauseGroupTexts({ tree, stats }: GrammarAnalysis): string[] {
  const blocks = tree.children
  const starts = trunkGroupStarts(blocks)
  const clausesBySemicolons = tree.text.split(';').length
  const isReliable =
    !stats?.dropped &&
    starts.length >= Math.max(2, clausesBySemicolons) &&
    blocks.some(({ role }) => role === '主语')
  if (!isReliable) return []
  return starts.map((start, i) => {
    const core = blocks.slice(start, starts[i + 1]).filter(isCoreRoleNode)
    return collapseSpaces(core.map(({ text }) => text).join(' '))
  })
}

/** The positions of the top-level nodes with which a main clause begins. */
function trunkGroupStarts(blocks: GrammarNode[]): number[] {
  const lastSubject = blocks.findLastIndex(({ role }) => role === '主语')
  return blocks.flatMap((block, i) => {
    const startsClause =
      block.role === '主语'
        ? !(block.label?.includes('形式主语') && i < lastSubject)
        : isCoreRoleNode(block) && hasSubjectAndPredicate(block)
    return startsClause ? [i] : []
  })
}
