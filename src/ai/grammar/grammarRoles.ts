import type { CSSProperties } from 'react'
import type { GrammarNode, GrammarRole } from './grammarTree'

/** The other roles modify these. */
const CORE_GRAMMAR_ROLES: ReadonlySet<GrammarRole | null> = new Set([
  '主语',
  '谓语',
  '宾语',
  '表语',
  '补语',
] as const)

const ROLE_COLOR_NAMES: Record<GrammarRole, string> = {
  主语: 'subject',
  谓语: 'predicate',
  宾语: 'object',
  表语: 'predicative',
  定语: 'attributive',
  状语: 'adverbial',
  补语: 'complement',
  同位语: 'appositive',
  插入语: 'parenthetical',
}

/** The style that gives an element its role's colour as `--tone`. */
export function grammarRoleTone(role: GrammarRole | null): CSSProperties {
  return { '--tone': grammarRoleColor(role) } as CSSProperties
}

function grammarRoleColor(role: GrammarRole | null): string {
  return `var(--grammar-${ROLE_COLOR_NAMES[role ?? '插入语']})`
}

export function hasSubjectAndPredicate({ children }: Pick<GrammarNode, 'children'>): boolean {
  return (
    children.some(({ role }) => role === '主语') && children.some(({ role }) => role === '谓语')
  )
}

/** A node with a core role that is not a subordinate clause. */
export function isCoreRoleNode({ role, label }: GrammarNode): boolean {
  return CORE_GRAMMAR_ROLES.has(role) && !label?.includes('从句')
}

/** A core node is split one level down; modifiers and clauses stay whole. */
export function coreRoleChildren(node: GrammarNode): GrammarNode[] {
  return isCoreRoleNode(node)
    ? node.children.filter(({ role }) => CORE_GRAMMAR_ROLES.has(role))
    : []
}
