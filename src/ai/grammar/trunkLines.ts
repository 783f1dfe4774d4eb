import { collapseSpaces } from '../../utils/text/collapseSpaces'
import { hasSubjectAndPredicate, isCoreRoleNode } from './grammarRoles'
import type { GrammarAnalysis, GrammarNode } from './grammarTree'

/** What stands between two main clauses. */
const CLAUSE_BOUNDARY = /[,;:.!?…—–"“”()]|\b(?:and|or|but|nor|so|yet|for)\b/i

/**
 * Each main clause without its modifiers, for a sentence that has several. Empty wherever the
 * grouping is in doubt: a wrong trunk misleads more than none.
 */
export function clauseGroupTexts({ tree, stats }: GrammarAnalysis): string[] {
  const blocks = tree.children
  const starts = trunkGroupStarts(tree)
  const groups = starts.map((start, i) => blocks.slice(start, starts[i + 1]).filter(isCoreRoleNode))
  const clausesBySemicolons = tree.text.split(';').length
  const isReliable =
    !stats?.dropped &&
    groups.length >= Math.max(2, clausesBySemicolons) &&
    blocks.some(({ role }) => role === '主语') &&
    !blocks.slice(0, starts[0]).some(isCoreRoleNode) &&
    groups.every(isWholeClause)
  if (!isReliable) return []
  return groups.map((core) => collapseSpaces(core.map(({ text }) => text).join(' ')))
}

function isWholeClause(core: GrammarNode[]): boolean {
  return core.some(hasSubjectAndPredicate) || hasSubjectAndPredicate({ children: core })
}

/** The positions of the top-level nodes with which a main clause begins. */
function trunkGroupStarts({ text, children: blocks }: GrammarNode): number[] {
  const lastSubject = blocks.findLastIndex(({ role }) => role === '主语')
  return blocks.flatMap((block, i) => {
    const startsClause =
      block.role === '主语'
        ? !(block.label?.includes('形式主语') && i < lastSubject)
        : isCoreRoleNode(block) && hasSubjectAndPredicate(block)
    return startsClause ? [invertedPredicate(text, blocks, i) ?? i] : []
  })
}

/** The position of the "came" in "Down came the cheese": a predicate before its own subject. */
function invertedPredicate(text: string, blocks: GrammarNode[], subject: number) {
  const before = blocks.slice(0, subject).findLastIndex(isCoreRoleNode)
  const predicate = blocks[before]
  if (predicate?.role !== '谓语') return undefined
  const between = text.slice(predicate.end, blocks[subject]!.start)
  return CLAUSE_BOUNDARY.test(between) ? undefined : before
}
