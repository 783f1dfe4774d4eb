/*
 * Renders a sentence as shaded spans plus a separate layer of role names, then moves each name
 * above the first line of its span. The two layers are paired by span key, through `data-span` and
 * `data-label`. React draws the labels without a position; the layout effect measures both layers,
 * asks `layOutRoleLabels` for places and writes them straight to the label styles. Spans whose
 * block key is expandable also act as buttons that report that key to the parent, which holds the
 * expanded state.
 */
import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { watchTextSize } from '../../ui/watchSize'
import { grammarRoleTone } from './grammarRoles'
import { type GrammarSpan, segmentTextBySpans } from './grammarSpans'
import { layOutRoleLabels } from './roleLabelLayout'
import './grammarSentenceView.css'

/**
 * `spans` must be built from this very `sentence`, since the text is cut by their offsets. Both
 * key props hold block keys, so each piece of a split block toggles the same block.
 */
interface GrammarSentenceViewProps {
  sentence: string
  spans: GrammarSpan[]
  expandableKeys: ReadonlySet<string>
  expandedKey: string | null
  onToggleBlock: (blockKey: string) => void
}

/** Above a span this short, a label would seem to belong to its neighbours. */
const LONGEST_UNLABELLED = 2

/** The sentence with every constituent shaded, and its role's name above it. */
export function GrammarSentenceView({
  sentence,
  spans,
  expandableKeys,
  expandedKey,
  onToggleBlock,
}: GrammarSentenceViewProps) {
  const boxRef = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other spans stand elsewhere
  useLayoutEffect(() => {
    const box = boxRef.current!
    return watchTextSize(() => placeLabels(box), box)
  }, [spans])

  return (
    <div ref={boxRef} className="grammar-sentence">
      <p lang="en">
        {segmentTextBySpans(sentence, spans).map((span) =>
          typeof span === 'string' ? (
            span
          ) : (
            <span
              key={span.key}
              className="grammar-span"
              data-span={span.key}
              data-role={span.role}
              data-low={span.low}
              data-atomic={span.atomic}
              style={grammarRoleTone(span.role)}
              {...(expandableKeys.has(span.blockKey) &&
                asToggle(span, span.blockKey === expandedKey, () => onToggleBlock(span.blockKey)))}
            >
              {span.text}
            </span>
          ),
        )}
      </p>
      <div aria-hidden="true">
        {spans
          .filter(({ text }) => text.length > LONGEST_UNLABELLED)
          .map((span) => (
            <span
              key={span.key}
              className="grammar-label"
              data-label={span.key}
              style={grammarRoleTone(span.role)}
            >
              {span.role}
              {span.label && span.label !== span.role && <small>{span.label}</small>}
            </span>
          ))}
      </div>
    </div>
  )
}

/** A real `button` could not wrap from line to line with the sentence. */
function asToggle({ text, role }: GrammarSpan, isExpanded: boolean, toggle: () => void) {
  return {
    role: 'button',
    tabIndex: 0,
    'aria-expanded': isExpanded,
    'aria-label': `${text}（${role}）${isExpanded ? '已展开' : '展开内部结构'}`,
    onClick: toggle,
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter' && event.key !== ' ') return
      // Space would otherwise scroll the page.
      event.preventDefault()
      event.stopPropagation()
      toggle()
    },
  }
}

/** Labels take no room in the text, so moving them never starts another layout. */
function placeLabels(box: HTMLElement): void {
  const origin = box.getBoundingClientRect()
  const labels = new Map(
    Array.from(box.querySelectorAll<HTMLElement>('[data-label]'), (label) => [
      label.dataset.label!,
      label,
    ]),
  )
  const measured = [...labels].flatMap(([key, label]) => {
    // A wrapped span has one rectangle per line, and the label belongs above the first. Keys such
    // as `0-2:0-2` contain colons, so the selector needs its quotes.
    const firstLine = box.querySelector(`[data-span="${key}"]`)?.getClientRects()[0]
    if (!firstLine) return []
    const { width } = label.getBoundingClientRect()
    return { key, width, left: firstLine.left - origin.left, lineTop: firstLine.top - origin.top }
  })
  // Measuring is finished before the first write, so the writes don't force repeated layouts.
  // Places come back grouped by line, hence the lookup by key.
  for (const { key, left, top } of layOutRoleLabels(measured, origin.width)) {
    labels.get(key)!.style.translate = `${left}px ${top}px`
  }
}
