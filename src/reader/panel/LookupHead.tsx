import type { ComponentProps } from 'react'
import { isParticleWord } from '../../ai/parse/selectionKind'
import { cleanPhonetic } from '../../dictionary/glossLines'
import { PronounceButton } from '../../dictionary/PronounceButton'
import { IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { clamp } from '../../utils/clamp'
import { classNames } from '../../utils/classNames'
import type { AiDisplay } from './ai/aiDisplay'
import type { LookupPanelProps, QuickCardControl, QuickCardUndo } from './lookupPanelProps'
import { PosTag } from './PosTag'
import './lookupHead.css'

interface LookupHeadProps {
  lookup: LookupPanelProps
  ai: AiDisplay
  /** Given in grammar mode, where a back button replaces the close button. */
  onBack?: () => void
}

/** The word with its phonetic, and the panel's buttons. */
export function LookupHead({ lookup, ai, onBack }: LookupHeadProps) {
  const { word = '', aiOnly, aiResult, aiLoading, onAiRetry, primaryCard } = lookup
  const title = lookup.headwordOverride || word
  const phonetic = cleanPhonetic(lookup.entry?.p) || cleanPhonetic(lookup.phoneticOverride)
  const pos = aiOnly || lookup.isPhrase || isParticleWord(word) ? '' : aiResult?.pos

  return (
    <header className="lookup-head">
      <div className="lookup-title">
        {aiOnly ? (
          <TranslationTitle title={title} />
        ) : (
          <h2 className="lookup-word" lang="en">
            {title}
          </h2>
        )}
        {(pos || phonetic) && (
          <p className="lookup-sound">
            {pos && <PosTag pos={pos} label={aiResult?.posLabel} />}
            {phonetic && <span className="phonetic">/{phonetic}/</span>}
          </p>
        )}
      </div>
      <div className="lookup-actions">
        {word && !lookup.hideSpeaker && <PronounceButton word={word} />}
        {ai.shown && onAiRetry && (aiResult || aiLoading) && (
          <LookupActionWell
            icon="refresh"
            label={aiLoading ? '重新生成中' : '重新生成'}
            className={classNames(aiLoading && 'lookup-spinning')}
            disabled={aiLoading}
            onClick={() => onAiRetry()}
          />
        )}
        {primaryCard?.enabled && <QuickCardStar card={primaryCard} undo={lookup.undo} />}
        {onBack ? (
          <LookupActionWell icon="back" label="返回划词面板" onClick={onBack} />
        ) : (
          <LookupActionWell icon="close" label="取消选词" onClick={() => lookup.onClose?.()} />
        )}
      </div>
    </header>
  )
}

function LookupActionWell(props: ComponentProps<typeof IconButton>) {
  return <IconButton soft size={20} {...props} />
}

function TranslationTitle({ title }: { title: string }) {
  return (
    <div className="lookup-translation-title">
      <Icon name="globe" size={20} />
      <h2>{title}</h2>
      <span className="pill" role="img" aria-label="英语翻译为中文">
        EN → 中文
      </span>
    </div>
  )
}

function QuickCardStar({ card, undo }: { card: QuickCardControl; undo?: QuickCardUndo | null }) {
  const canUndo = undo?.active === true
  const restingLabel = card.cardified ? '已加入学习' : '加入学习'
  const label = card.pending ? '制卡中…' : restingLabel
  const isFilled = canUndo || card.cardified
  return (
    <span className="lookup-star" data-filled={isFilled} data-fresh={canUndo}>
      <LookupActionWell
        icon={isFilled ? 'star-full' : 'star-plus'}
        label={canUndo ? '撤销本次添加' : label}
        disabled={card.pending && !canUndo}
        onClick={() => (canUndo ? undo.onUndo() : card.onTrigger())}
      />
      {canUndo && <UndoRing {...undo} />}
    </span>
  )
}

function UndoRing({ remainingMs, totalMs }: QuickCardUndo) {
  const ratio = totalMs > 0 ? clamp(remainingMs / totalMs, 0, 1) : 0
  return (
    <svg
      className="lookup-undo-ring"
      viewBox="0 0 34 34"
      role="progressbar"
      aria-label="撤销剩余时间"
      aria-valuemin={0}
      aria-valuemax={Math.round(totalMs)}
      aria-valuenow={Math.max(0, Math.round(remainingMs))}
    >
      <circle
        cx="17"
        cy="17"
        r="16"
        pathLength={1}
        strokeDasharray={1}
        strokeDashoffset={1 - ratio}
      />
    </svg>
  )
}
