// The stand-in server uses this module too: it imports nothing that needs a page.
import { clipTrimmed, isRecord } from '../../utils/json'
import { findPassage } from '../../utils/text/findPassage'

export const GRAMMAR_SENTENCE_MAX = 400
/** Analyses made with another prompt are not taken from the cache. */
export const GRAMMAR_PROMPT_VERSION = 10

const GRAMMAR_NODE_TYPES = ['MAIN', 'CLAUSE', 'COORD', 'INSERT', 'PIECE'] as const
export const GRAMMAR_ROLES = [
  '主语',
  '谓语',
  '宾语',
  '表语',
  '定语',
  '状语',
  '补语',
  '同位语',
  '插入语',
] as const

const MOST_NODES = 40
const LONGEST_LABEL = 12

export type GrammarRole = (typeof GRAMMAR_ROLES)[number]

/** A constituent. It lies inside its parent; siblings follow one another without overlapping. */
export interface GrammarNode {
  type: (typeof GRAMMAR_NODE_TYPES)[number]
  /** The sentence from `start` up to `end`. */
  text: string
  /** Null on the root only. */
  role: GrammarRole | null
  label: string | null
  confidence: number
  start: number
  end: number
  children: GrammarNode[]
}

export interface GrammarAnalysis {
  summary: string
  translation: string
  promptVersion: number
  model: string
  /** A root without children means that no structure was recognised. */
  tree: GrammarNode
  stats?: { nodes: number; kept: number; dropped: number }
}

/** Places the nodes of an answer in the sentence; one that doesn't fit is dropped with its subtree. */
export function normalizeGrammarTree(sentence: string, tree: unknown): GrammarNode {
  let count = 1

  const readChildren = (listed: unknown, from: number, to: number): GrammarNode[] => {
    const nodes: GrammarNode[] = []
    let cursor = from
    for (const child of Array.isArray(listed) ? listed : []) {
      if (count >= MOST_NODES) break
      if (!isRecord(child)) continue
      const { text, confidence } = child
      const type = GRAMMAR_NODE_TYPES.find((known) => known === child.type)
      const role = GRAMMAR_ROLES.find((known) => known === child.role)
      if (!type || !role || typeof text !== 'string') continue
      const place = findPassage(sentence, text, { start: cursor, end: to })
      if (!place) continue
      const { start, end } = place
      count += 1
      cursor = end
      nodes.push({
        type,
        text: sentence.slice(start, end),
        role,
        label: clipTrimmed(child.label, LONGEST_LABEL) || null,
        confidence:
          typeof confidence === 'number' && confidence >= 0 && confidence <= 1 ? confidence : 1,
        start,
        end,
        children: readChildren(child.children, start, end),
      })
    }
    return nodes
  }

  const isRoot = isRecord(tree) && tree.type === 'MAIN'
  return {
    type: 'MAIN',
    text: sentence,
    role: null,
    label: null,
    confidence: 1,
    start: 0,
    end: sentence.length,
    children: isRoot ? readChildren(tree.children, 0, sentence.length) : [],
  }
}
