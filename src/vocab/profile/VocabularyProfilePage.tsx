import { useMemo, useState } from 'react'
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
import { computeCredibility } from '../known/credibility'
import { VocabPage } from '../VocabPage'
import { getProfileSnapshot, type ProfileSnapshot, peekProfileSnapshot } from './profileSnapshot'
import { SpotCheckModeDialog } from './SpotCheckModeDialog'
import { VocabCompositionChart } from './VocabCompositionChart'
import { VocabCountCard } from './VocabCountCard'
import { VocabGrowthChart } from './VocabGrowthChart'
import './vocabularyProfile.css'

export function VocabularyProfilePage() {
  const [attempt, setAttempt] = useState(0)
  const profile = useLiveStoreQuery(readProfile, [attempt], peekBaselineProfile())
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

function ProfileDetails({ profile }: { profile: ProfileSnapshot }) {
  const credibility = useMemo(
    () => computeCredibility(profile, profile.pseudowordRatio, profile.activeLemmas),
    [profile],
  )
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
          aside={<span className="num">CRED {credibility.toFixed(2)}%</span>}
        >
          <VocabCompositionChart snapshot={profile} />
        </StatsSection>
        <StatsSection title="增长趋势">
          <VocabGrowthChart months={profile.monthlyGrowth} />
        </StatsSection>
      </div>
    </>
  )
}

/** A cached "no test yet" may be from before the test; it would flash up ahead of the result. */
function peekBaselineProfile(): ProfileSnapshot | null {
  const profile = peekProfileSnapshot()
  return profile?.hasBaseline ? profile : null
}

function readProfile(): Promise<ProfileSnapshot | 'failed'> {
  return getProfileSnapshot().catch((error) => {
    console.error('[vocabularyProfile] The vocabulary could not be computed:', error)
    return peekBaselineProfile() ?? 'failed'
  })
}
