/*
 * Shows the streak, the vocabulary, the hardest card, the week's totals and the last book, each
 * loaded by a hook of its own. Control comes down from the page: `primaryReady` holds back the
 * reads, `inView` limits three of them and `settled` tells two when longer work is welcome.
 * Readiness goes the other way: the panel combines the answers into one flag and reports it
 * through `onReadyChange`, which the page needs before it shows its content.
 */
import { type ReactNode, useEffect, useId } from 'react'
import { getDailyStats } from '../../db/database'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useHardestCard } from '../../reviews/difficultCards'
import { Cover } from '../../ui/Cover'
import { Sparkline } from '../../ui/charts/Sparkline'
import { percentOf } from '../../ui/controls/Progress'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { SkeletonBlock } from '../../ui/skeletons/blocks'
import { formatCount, formatSigned } from '../../utils/text/formatCount'
import { useTodayKey } from '../../utils/time/useTodayKey'
import { useVocabSummary } from '../../vocab/useVocabSummary'
import { useWeekVocabSeries } from '../../vocab/useWeekVocabSeries'
import { StreakRow } from './StreakRow'
import { useStudyStreak } from './studyStreak'
import { useCoverImage } from './useCoverImage'
import { type LastReadingProgress, useLastReadingProgress } from './useLastReadingProgress'
import './homeInfo.css'

interface HomeInfoPanelProps {
  /** The decks are known; nothing is read before that. */
  primaryReady: boolean
  /** Whole tables are read again only while the home is in view, not at every rating. */
  inView: boolean
  /** The home is in use, so that longer work no longer keeps anybody waiting. */
  settled: boolean
  /** Told whether everything on the panel has arrived. */
  onReadyChange: (ready: boolean) => void
}

/** The lower half of the home: streak, three figures and the book read last. */
export function HomeInfoPanel({
  primaryReady,
  inView,
  settled,
  onReadyChange,
}: HomeInfoPanelProps) {
  // The week's totals and the last book depend on `primaryReady` alone, so they are not switched
  // off when the home leaves the view.
  const following = primaryReady && inView
  const streak = useStudyStreak(following)
  const vocab = useVocabSummary(following, settled)
  const hardest = useHardestCard(following, settled)
  // Builds on the vocabulary and gets `undefined` until that has arrived.
  const series = useWeekVocabSeries(vocab?.totalKnown)
  const week = useWeekTotals(primaryReady)
  const reading = useLastReadingProgress(primaryReady)
  // Waits for the book in the same way. With no book to continue, this still has to answer
  // something other than `undefined`, or the panel would never be ready.
  const cover = useCoverImage(reading?.book.cover)

  // Two kinds of answer: the first three are empty while they load, whereas for the others only
  // `undefined` means loading and null is a valid answer, such as no hardest card yet. A week
  // without study is still an object, `{ total: 0, days: 0 }`, and so counts as arrived.
  const ready =
    [streak, vocab, week].every(Boolean) &&
    [hardest, series, reading, cover].every((answer) => answer !== undefined)
  // Reports each change, back to false as well. The callback has to keep its identity, or the
  // effect would run after every render.
  useEffect(() => onReadyChange(ready), [ready, onReadyChange])

  // Zero also stands for a series that is still loading; the trend then shows no figure, only the
  // sparkline.
  const change = series?.netChange ?? 0
  return (
    <>
      <StreakRow streak={vocab && streak} />
      <div className="inset-grouped home-facts">
        <Fact icon="layers" name="词汇量" label="查看词汇量档案" to={ROUTES.vocabularyProfile}>
          {vocab &&
            (vocab.hasBaseline ? (
              <>
                <span className="home-trend" data-falling={change < 0}>
                  {change !== 0 && `7日 ${formatSigned(change)}`}
                  <Sparkline values={series?.points ?? []} />
                </span>
                <b>{formatCount(vocab.totalKnown)}</b>
              </>
            ) : (
              '测一测你的词汇量'
            ))}
        </Fact>
        <Fact icon="target" name="最困难" label="查看难词诊所" to={ROUTES.reviewStats}>
          {hardest !== undefined &&
            (hardest ? (
              <>
                <b className="one-line" lang="en">
                  {hardest.front}
                </b>
                <span>重来 {formatCount(hardest.again)} 次</span>
              </>
            ) : (
              <span className="home-fact-hint">
                <span className="phrase">这里收录你最常错的词，</span>
                <span className="phrase">学习卡片即可解锁</span>
              </span>
            ))}
        </Fact>
        <Fact icon="clock" name="近 7 天" label="查看学习统计" to={ROUTES.stats}>
          {week && (
            <>
              <b>{formatCount(week.total)}</b> 张 · {week.days} 天
            </>
          )}
        </Fact>
      </div>
      {reading && <ContinueReading {...reading} />}
    </>
  )
}

interface FactProps {
  icon: IconName
  name: string
  label: string
  to: string
  /** Null while the value loads. */
  children: ReactNode
}

function Fact({ icon, name, label, to, children }: FactProps) {
  // The `aria-label` replaces the button's content for screen readers, so name and value are
  // linked again as its description.
  const [nameId, valueId] = [useId(), useId()]
  return (
    <button
      type="button"
      className="row"
      aria-label={label}
      aria-describedby={`${nameId} ${valueId}`}
      onClick={() => navigateTo(to)}
    >
      <Icon name={icon} size={20} className="muted" />
      <span id={nameId} className="sec">
        {name}
      </span>
      <span id={valueId} className="home-fact-value num">
        {children ?? <SkeletonBlock w={72} h={16} />}
      </span>
      <Icon name="chevron" className="chevron" />
    </button>
  )
}

function ContinueReading({ book, percentage }: LastReadingProgress) {
  const progressId = useId()
  // The route's state names the home as the place the reader was opened from.
  const open = () =>
    navigateTo(ROUTES.epubReader(book.id), { state: { from: ROUTES.flashcardHome } })
  return (
    <button
      type="button"
      className="home-reading"
      aria-label={`继续阅读 ${book.title}`}
      aria-describedby={progressId}
      onClick={open}
    >
      <Cover src={book.cover} title={book.title} />
      <span className="row-main">
        <b className="home-reading-title t-title" lang="en">
          {book.title}
        </b>
        <span id={progressId} className="t-sub muted">
          读到 {percentOf(percentage)}% · 继续阅读
        </span>
      </span>
      <Icon name="chevron" className="chevron" />
    </button>
  )
}

/** The cards studied in the last seven days, and on how many of those days. */
function useWeekTotals(enabled: boolean): { total: number; days: number } | null {
  // Today's key is among the dependencies, so the seven days move on at midnight even when nothing
  // is written to the database.
  return useLiveStoreQuery(
    async () => {
      // Null means both switched off and not loaded yet; the panel takes either as still waiting.
      if (!enabled) return null
      // Days without study are dropped first, so the number of entries left is the number of days:
      // 12, 0 and 30 cards give 42 cards on 2 days.
      const studied = (await getDailyStats(7)).filter(({ totalLearned }) => totalLearned > 0)
      const total = studied.reduce((sum, { totalLearned }) => sum + totalLearned, 0)
      return { total, days: studied.length }
    },
    [enabled, useTodayKey()],
    null,
  )
}
