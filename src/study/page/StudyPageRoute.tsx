/*
 * Reads from the database which decks to study and opens the study page once that scope is known.
 * Until then a page with the same header stands in for it, with a skeleton while the read runs and
 * an error message with a retry when it failed.
 */
import { getActiveWordbookId, getDecks, resolveStudyScope } from '../../db/database'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { StudySkeleton } from '../../ui/skeletons/cards'
import { SkeletonGate } from '../../ui/skeletons/SkeletonGate'
import { useLoaded } from '../../ui/useLoaded'
import { StudyHeader } from './StudyHeader'
import { StudyLoadError } from './StudyMessage'
import { StudyPage } from './StudyPage'

/** Studies the chosen wordbook, or all books. */
export function StudyPageRoute() {
  const { value: scope, failed, retry } = useLoaded(readStudyScope, 'studyScope')
  // An empty array is truthy, so a scope without any decks still opens the study page.
  return scope ? (
    <StudyPage scope={scope} />
  ) : (
    <PageWithoutScope isUnreadable={failed} onRetry={retry} />
  )
}

async function readStudyScope(): Promise<number[]> {
  return resolveStudyScope(...(await Promise.all([getDecks(), getActiveWordbookId()])))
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
