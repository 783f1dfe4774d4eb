import { useEffect, useState } from 'react'
import { getActiveWordbookId, getDecks, resolveStudyScope } from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { StudySkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { StudyHeader } from './StudyHeader'
import { StudyLoadError } from './StudyMessage'
import { StudyPage } from './StudyPage'

/** Studies the chosen wordbook, or all books. */
export function StudyPageRoute() {
  const [scope, setScope] = useState<number[] | 'unreadable' | null>(null)
  useEffect(() => {
    if (scope !== null) return
    Promise.all([getDecks(), getActiveWordbookId()]).then(
      ([decks, activeId]) => setScope(resolveStudyScope(decks, activeId)),
      (error) => {
        console.error('学习范围读取失败', error)
        setScope('unreadable')
      },
    )
  }, [scope])
  return Array.isArray(scope) ? (
    <StudyPage scope={scope} />
  ) : (
    <PageWithoutScope isUnreadable={scope !== null} onRetry={() => setScope(null)} />
  )
}

function PageWithoutScope({
  isUnreadable,
  onRetry,
}: {
  isUnreadable: boolean
  onRetry: () => void
}) {
  const { goBack } = useBackTarget()
  return (
    <div className="page study">
      <StudyHeader counts={null} onBack={goBack} />
      {isUnreadable ? (
        <StudyLoadError onRetry={onRetry} />
      ) : (
        <SkeletonGate route ready={false} className="study-card" skeleton={<StudySkeleton />} />
      )}
    </div>
  )
}
