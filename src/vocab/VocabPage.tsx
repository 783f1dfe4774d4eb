import type { ReactNode, UIEventHandler } from 'react'
import { SubPageHeader } from '../ui/controls/PageHeader'
import { SkeletonGate } from '../ui/skeletons/SkeletonGate'
import './vocabPage.css'

interface VocabPageProps {
  title: string
  backLabel?: string
  onBack: () => void
  ready?: boolean
  skeleton?: ReactNode
  /** Of the column that holds the content. */
  className: string
  onScroll?: UIEventHandler<HTMLElement>
  children: ReactNode
}

/** The frame that the vocabulary screens share: a bar, and one scrolling column behind a skeleton. */
export function VocabPage({
  title,
  backLabel,
  onBack,
  ready = true,
  skeleton,
  className,
  onScroll,
  children,
}: VocabPageProps) {
  return (
    <div className="page">
      <SubPageHeader title={title} backLabel={backLabel} onBack={onBack} />
      <SkeletonGate route silent ready={ready} skeleton={skeleton} className="vocab-page">
        <main className="page-body" onScroll={onScroll}>
          <div className={`column vocab-page-column ${className}`}>{children}</div>
        </main>
      </SkeletonGate>
    </div>
  )
}
