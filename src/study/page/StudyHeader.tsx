import { type CSSProperties, type ReactNode, useState } from 'react'
import { IconButton } from '../../ui/controls/Button'
import { classNames } from '../../utils/classNames'
import { formatCount } from '../../utils/text/formatCount'
import type { CountBucket } from './studyPageState'

interface StudyCounts extends Record<CountBucket, number> {
  /** Filler cards shown in this wait. */
  filler: number
}

interface StudyHeaderProps {
  /** Null until they are known. */
  counts: StudyCounts | null
  /** Where the card on screen counts. */
  current?: keyof StudyCounts | null
  /** Grows with every card that comes on screen. */
  cardKey?: number
  onBack: () => void
  /** The button at the right end with its menu. */
  children?: ReactNode
}

const BUCKETS = [
  { bucket: 'new', tone: 'var(--primary)', label: '新卡' },
  { bucket: 'learn', tone: 'var(--amber)', label: '学习中' },
  { bucket: 'review', tone: 'var(--emerald)', label: '待复习' },
  { bucket: 'filler', tone: 'var(--violet)', label: '本轮补位卡数' },
] as const

/** Back, the numbers of the day and the menu. */
export function StudyHeader({ counts, current, cardKey, onBack, children }: StudyHeaderProps) {
  return (
    <header className="page-bar study-bar">
      <IconButton icon="back" label="返回" onClick={onBack} />
      <p className="study-counts">
        {counts &&
          BUCKETS.map(({ bucket, tone, label }) => (
            <Count
              key={bucket}
              value={counts[bucket]}
              tone={tone}
              label={label}
              cardKey={bucket === current ? cardKey : undefined}
              flashesAtZero={bucket === 'new'}
            />
          ))}
      </p>
      <span className="end">{children}</span>
    </header>
  )
}

interface CountProps {
  value: number
  tone: string
  label: string
  /** Absent while the card on screen does not count here. */
  cardKey: number | undefined
  flashesAtZero: boolean
}

/** A number that stirs when it changes or when another card of its kind comes on screen. */
function Count({ value, tone, label, cardKey, flashesAtZero }: CountProps) {
  const [last, setLast] = useState({
    value,
    cardKey,
    runs: cardKey === undefined ? 0 : 1,
    animation: 'pop',
  })
  if (value !== last.value || cardKey !== last.cardKey) {
    const stirs = value !== last.value || cardKey !== undefined
    setLast({
      value,
      cardKey,
      runs: stirs ? last.runs + 1 : last.runs,
      animation: flashesAtZero && value === 0 && last.value > 0 ? 'flash' : 'pop',
    })
  }
  return (
    <span
      // An element of its own plays its animation anew.
      key={last.runs}
      className={classNames(cardKey !== undefined && 'now', value === 0 && 'none')}
      data-animation={last.runs > 0 ? last.animation : undefined}
      title={label}
    >
      <i className="dot" style={{ '--tone': tone } as CSSProperties} />
      <span className="sr-only">{label}</span>
      {formatCount(value)}
    </span>
  )
}
