/*
 * Shows the vocabulary profile: the count, what it is made of, and its growth. Two reads of the
 * same cache feed it: the latest stored profile fills the screen early, and the fresh count
 * replaces it when done. Until either gives a value the page shows a skeleton, and without a
 * baseline only the card that leads to the test.
 */
import { useState } from 'react'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { StatsSection } from '../../ui/charts/StatsSection'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Icon } from '../../ui/icons/Icon'
import { VocabProfileSkeleton } from '../../ui/skeletons/vocabulary'
import { useVocabCount } from '../useVocabCount'
import { VocabPage } from '../VocabPage'
import { type VocabProfile, vocabProfileCache } from '../vocabProfile'
import { SpotCheckModeDialog } from './SpotCheckModeDialog'
import { VocabCompositionChart } from './VocabCompositionChart'
import { VocabCountCard } from './VocabCountCard'
import { VocabGrowthChart } from './VocabGrowthChart'
import './vocabularyProfile.css'

export function VocabularyProfilePage() {
  // Raising this number changes the dependencies of the count, which is how the retry button asks
  // for it again.
  const [attempt, setAttempt] = useState(0)
  // The peeked profile is the starting value, so a cached one can appear without waiting for the
  // query.
  const latest = useLiveStoreQuery(readLatestProfile, [], peekBaselineProfile())
  const counted = useVocabCount(countProfile, [attempt], null)
  // The count wins as soon as it is not null. That includes a failure, which is why countProfile
  // looks for a cached profile before it reports one.
  const profile = counted ?? latest
  const [isChoosingMode, setChoosingMode] = useState(false)
  useHardwareBack(ROUTES.flashcardHome)

  return (
    <VocabPage
      title="词汇量档案"
      onBack={() => goBackTo(ROUTES.flashcardHome)}
      ready={profile !== null}
      skeleton={<VocabProfileSkeleton />}
      className="vprofile"
    >
      {profile === 'failed' && (
        <StateMessage kind="error" title="加载失败，请重试">
          <Button small onClick={() => setAttempt(attempt + 1)}>
            重试
          </Button>
        </StateMessage>
      )}
      {profile && profile !== 'failed' && (
        <>
          <VocabCountCard
            totalKnown={profile.hasBaseline ? profile.totalKnown : null}
            onTest={() => navigateTo(ROUTES.vocabTest)}
            onSpotCheck={() => setChoosingMode(true)}
          />
          {profile.hasBaseline && <ProfileDetails profile={profile} />}
        </>
      )}
      {isChoosingMode && <SpotCheckModeDialog onClose={() => setChoosingMode(false)} />}
    </VocabPage>
  )
}

/**
 * Rendered only with a baseline. The whole profile is passed to the composition chart, as it
 * carries the counters itself.
 */
function ProfileDetails({ profile }: { profile: VocabProfile }) {
  return (
    <>
      <div className="inset-grouped">
        <button type="button" className="row" onClick={() => navigateTo(ROUTES.vocabChangeLog)}>
          <span className="tile">
            <Icon name="history" />
          </span>
          <span className="row-main row-title">词汇足迹</span>
          <Icon name="chevron" className="chevron" />
        </button>
      </div>
      <div>
        <StatsSection
          title="词汇量构成"
          aside={<span className="num">CRED {profile.credibility.toFixed(2)}%</span>}
        >
          <VocabCompositionChart counts={profile} />
        </StatsSection>
        <StatsSection title="增长趋势">
          <VocabGrowthChart months={profile.monthlyGrowth} />
        </StatsSection>
      </div>
    </>
  )
}

/** A cached "no test yet" may be from before the test; it would flash up ahead of the result. */
function peekBaselineProfile(): VocabProfile | null {
  // Both null and a profile without a baseline come back as null, so callers need no check of
  // their own.
  const profile = vocabProfileCache.peek()
  return profile?.hasBaseline ? profile : null
}

/** What there is to see until the new count is done. */
function readLatestProfile(): Promise<VocabProfile | null> {
  // An error here becomes null, the same as having nothing to show yet; reporting it is left to
  // countProfile.
  return vocabProfileCache.getLatest().catch(() => null)
}

function countProfile(): Promise<VocabProfile | 'failed'> {
  // A failed count is logged in any case, but the user sees the error only when no cached profile
  // with a baseline can stand in. Failure is returned as a value rather than thrown, so the page
  // can render it with a retry.
  return vocabProfileCache.getFresh().catch((error) => {
    console.error('[vocabularyProfile] The vocabulary could not be computed:', error)
    return peekBaselineProfile() ?? 'failed'
  })
}
