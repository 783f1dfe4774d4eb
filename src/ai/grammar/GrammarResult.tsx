/*
 * Shows a finished analysis and lets the reader open one block of the sentence at a time. The tree
 * yields the spans to shade, the sentence view reports a tapped span by its key, and that key is
 * matched against the tree's direct children to find the block to detail. The open key is the only
 * state, shared by the sentence view and the detail's collapse button.
 */
import { useMemo, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { GrammarSentenceView } from './GrammarSentenceView'
import { grammarRoleTone } from './grammarRoles'
import { buildGrammarSpans, expandableSpanKeys, spanKey } from './grammarSpans'
import type { GrammarAnalysis, GrammarNode } from './grammarTree'
import { clauseGroupTexts } from './trunkLines'

interface GrammarResultProps {
  result: GrammarAnalysis
  /**
   * Captions the summary card; the panel sets it when the source sentence is hidden.
   */
  labelsSummary: boolean
}

/** The two cards of a finished analysis: the shaded sentence, and the model's one-line summary. */
export function GrammarResult({ result, labelsSummary }: GrammarResultProps) {
  const { tree } = result
  // Null while no block is open. Tapping the open block again sets it back to null, and another
  // block's key simply replaces it.
  const [expandedKey, setExpandedKey] = useState<string | null>(null)
  // Opening and closing blocks re-renders with the same tree, so the spans are built again only
  // for a new one.
  const spans = useMemo(() => buildGrammarSpans(tree.text, tree), [tree])
  // A key that matches no direct child gives undefined, and then no detail is drawn.
  const expanded = tree.children.find((block) => spanKey(block) === expandedKey)

  // Without spans the first card shows just its count of 0, while the summary card still appears,
  // with a fixed text if the summary is empty.
  return (
    <>
      <section className="grammar-card">
        <p className="grammar-caption">{spans.length} 个成分</p>
        {spans.length > 0 && (
          <>
            <GrammarSentenceView
              sentence={tree.text}
              spans={spans}
              expandableKeys={expandableSpanKeys(tree)}
              expandedKey={expandedKey}
              onToggleBlock={(key) => setExpandedKey(key === expandedKey ? null : key)}
            />
            <TrunkLines lines={clauseGroupTexts(result)} />
            {expanded && <BlockDetail block={expanded} onCollapse={() => setExpandedKey(null)} />}
          </>
        )}
      </section>
      <section className="grammar-card">
        {labelsSummary && <p className="grammar-caption">分析</p>}
        <p>{result.summary || '结构拆解'}</p>
      </section>
    </>
  )
}

/**
 * Position serves as the key because two lines may have the same text, and the items hold no state
 * that could move to a wrong line.
 */
function TrunkLines({ lines }: { lines: string[] }) {
  if (lines.length === 0) return null
  return (
    <ol className="grammar-part">
      {lines.map((line, index) => (
        <li key={index} className="grammar-line">
          <span className="badge">主干 {index + 1}</span>
          <span lang="en">{line}</span>
        </li>
      ))}
    </ol>
  )
}

/**
 * Goes one level down: each child becomes a chip in the tone of its own role, and deeper
 * descendants are not listed. A block without a label shows its role instead.
 */
function BlockDetail({ block, onCollapse }: { block: GrammarNode; onCollapse: () => void }) {
  return (
    <div className="grammar-part">
      <div className="grammar-line">
        <span className="badge grammar-tag" style={grammarRoleTone(block.role)}>
          {block.label ?? block.role}
        </span>
        <span lang="en">{block.text}</span>
        <Button small variant="plain" aria-label="收起拆解" onClick={onCollapse}>
          收起
        </Button>
      </div>
      <ul className="grammar-chips">
        {block.children.map((child) => (
          <li key={spanKey(child)} style={grammarRoleTone(child.role)}>
            <b>{child.role}</b> <span lang="en">{child.text}</span>
          </li>
        ))}
      </ul>
    </div>
  )
}
