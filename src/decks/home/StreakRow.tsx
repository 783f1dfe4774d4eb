/*
 * Shows the study streak in one paragraph: the length of the run, today's cards and reading
 * minutes against their goals, and a dot for each of seven days. The figures arrive finished in
 * `streak`; the code here only words, rounds and caps them. Null gives a placeholder of similar
 * shape that screen readers skip.
 */
import { Icon } from '../../ui/icons/Icon'
import { repeat, SkeletonBlock } from '../../ui/skeletons/blocks'
import { classNames } from '../../utils/classNames'
import { STREAK_MIN_CARDS, STREAK_MIN_READING_MINUTES, type StudyStreak } from './studyStreak'

/** The streak, today's two goals and the last seven days; placeholders without a streak. */
export function StreakRow({ streak }: { streak: StudyStreak | null }) {
  if (!streak) {
    return (
      <p className="home-streak" aria-hidden="true">
        <b>
          <SkeletonBlock w={18} h={18} />
          <SkeletonBlock w={110} h={14} />
        </b>
        <SkeletonBlock w={90} h={12} />
        <span className="home-week">
          {repeat(7, (day) => (
            <SkeletonBlock key={day} w={7} h={7} r="50%" />
          ))}
        </span>
      </p>
    )
  }
  const { current, recent7, todayProgress } = streak
  return (
    <p className="home-streak num">
      <b>
        <Icon name="flame" size={20} className={classNames(current > 0 && 'is-lit')} />
        {current > 0 ? `连续 ${current} 天` : textWithoutStreak(streak)}
      </b>
      <Goal label="闪卡" value={todayProgress.cardsLearned} goal={STREAK_MIN_CARDS} />
      <Goal label="阅读" value={todayProgress.readingMinutes} goal={STREAK_MIN_READING_MINUTES} />
      <span className="home-week" aria-hidden="true">
        {repeat(7, (day) => (
          <i key={day} className={classNames('dot', recent7[day] && 'is-on')} />
        ))}
      </span>
    </p>
  )
}

/**
 * Used only when the current run is 0. Progress made today comes before the past: 2 cards learned
 * read '今天还差一点' even after a long earlier run.
 */
function textWithoutStreak({ longest, todayProgress }: StudyStreak): string {
  const { cardsLearned, readingMinutes } = todayProgress
  if (cardsLearned >= 1 || readingMinutes >= 1) return '今天还差一点'
  return longest > 0 ? '今天还没学' : '尚未开始打卡'
}

function Goal({ label, value, goal }: { label: string; value: number; goal: number }) {
  // Rounding down keeps an unmet goal from looking met: with a goal of 5, 4.9 shows 4/5 and 12
  // shows 5/5.
  return (
    <span className={classNames(value >= goal && 'is-done')}>
      {label} {Math.min(Math.floor(value), goal)}/{goal}
    </span>
  )
}
