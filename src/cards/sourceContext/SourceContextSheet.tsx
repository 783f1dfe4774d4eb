import { useLayoutEffect, useRef } from 'react'
import type { ContextSnapshot } from '../../db/database'
import { Button, IconButton } from '../../ui/controls/Button'
import { DialogPanel } from '../../ui/overlays/ModalDialog'
import { classNames } from '../../utils/classNames'
import { highlightWordParts } from '../../utils/text/textMarks'
import './sourceContext.css'

/** Room above the sentence's own paragraph when the dialog opens on it. */
const TOP_GAP_PX = 8

interface SourceContextSheetProps {
  open: boolean
  snapshot: ContextSnapshot | null
  word: string
  inflection?: string
  bookTitle?: string
  loading: boolean
  /** The paragraphs could not be had; without a snapshot that is understood. */
  unavailable?: boolean
  onClose: () => void
  /** The way out then. */
  onOpenInReader?: () => void
}

/** The paragraphs of the book around a saved sentence. */
export function SourceContextSheet(props: SourceContextSheetProps) {
  const { open, bookTitle, loading, unavailable, snapshot, onClose, onOpenInReader } = props
  if (!open) return null
  return (
    <DialogPanel label="原文上下文" className="source-context" onClose={onClose}>
      <header>
        <h2 className="one-line">
          {bookTitle ? (
            <>
              《<span lang="en">{bookTitle}</span>》
            </>
          ) : (
            '原文上下文'
          )}
        </h2>
        <IconButton icon="close" size={20} label="关闭" onClick={onClose} />
      </header>
      {loading ? (
        <div className="source-context-message" role="status">
          <i className="spinner" />
          <p>正在载入原文…</p>
        </div>
      ) : unavailable || !snapshot ? (
        <div className="source-context-message">
          <p>无法载入该句原文上下文</p>
          <small>源文件可能已移除</small>
          {onOpenInReader && (
            <Button variant="plain" onClick={onOpenInReader}>
              在阅读器中查看 ›
            </Button>
          )}
        </div>
      ) : (
        <Paragraphs snapshot={snapshot} word={props.word} inflection={props.inflection} />
      )}
    </DialogPanel>
  )
}

function Paragraphs({
  snapshot,
  word,
  inflection,
}: Pick<SourceContextSheetProps, 'word' | 'inflection'> & { snapshot: ContextSnapshot }) {
  const paragraphs = snapshot.snapshotText.split('\n\n')
  const target = paragraphAt(paragraphs, snapshot.hlStart)
  const areaRef = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text opens on its own paragraph
  useLayoutEffect(() => {
    const area = areaRef.current
    const paragraph = area?.children[target] as HTMLElement | undefined
    if (area && paragraph) area.scrollTop = paragraph.offsetTop - TOP_GAP_PX
    // In a long paragraph the word can stand further down.
    paragraph?.querySelector('span')?.scrollIntoView({ block: 'nearest' })
  }, [snapshot])
  return (
    <div ref={areaRef} className="source-context-text" lang="en">
      {paragraphs.map((paragraph, at) => (
        <p key={at} className={classNames(at === target && 'is-target')}>
          {at === target ? highlightWordParts(paragraph, word, inflection) : paragraph}
        </p>
      ))}
    </div>
  )
}

/** The paragraph that begins at an offset of the whole text, else the last one. */
function paragraphAt(paragraphs: readonly string[], offset: number): number {
  let start = 0
  for (const [at, paragraph] of paragraphs.entries()) {
    if (start === offset) return at
    start += paragraph.length + 2
  }
  return paragraphs.length - 1
}
