/*
 * Draws the panel's head: a title with the part of speech and phonetic when there are any, and a
 * row of buttons. A phrase gets a fixed translation title in place of the word and has no
 * pronunciation button. The regenerate button appears once there is an AI result, or while one is
 * loading without a sign-in being required. The star adds a quick card and turns into its own undo
 * button, with a ring that shows the time left. Everything is drawn from props, and no state is
 * kept here.
 */
import type { ComponentProps } from 'react'
import { isParticleWord } from '../../ai/parse/selectionKind'
import { cleanPhonetic } from '../../dictionary/glossLines'
import { PronounceButton } from '../../dictionary/PronounceButton'
import { IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { clamp } from '../../utils/clamp'
import { classNames } from '../../utils/classNames'
import type { LookupAi, LookupWord, QuickCardControl, QuickCardUndo } from './lookupRecords'
import { PosTag } from './PosTag'
import './lookupHead.css'

interface LookupHeadProps {
  word: LookupWord
  ai: LookupAi
  onClose: () => void
  /** Given in grammar mode, where a back button replaces the close button. */
  onBack?: () => void
}

/** The word with its phonetic, and the panel's buttons. */
export function LookupHead({ word: lookedUp, ai, onClose, onBack }: LookupHeadProps) {
  const { word, isPhrase, card } = lookedUp
  const phonetic = cleanPhonetic(lookedUp.phonetic)
  // For a phrase, or a word that `isParticleWord` accepts, the AI's part of speech is left aside
  // even if it gave one.
  const pos = isPhrase || isParticleWord(word) ? '' : ai.result?.pos

  return (
    <header className="lookup-head">
      <div className="lookup-title">
        {isPhrase ? (
          <TranslationTitle />
        ) : (
          <h2 className="lookup-word" lang="en">
            {word}
          </h2>
        )}
        {(pos || phonetic) && (
          <p className="lookup-sound">
            {pos && <PosTag pos={pos} label={ai.result?.posLabel} />}
            {phonetic && <span className="phonetic">/{phonetic}/</span>}
          </p>
        )}
      </div>
      <div className="lookup-actions">
        {word && !isPhrase && <PronounceButton word={word} />}
        {ai.shown && (ai.result || (ai.loading && !ai.signInRequired)) && (
          <LookupActionWell
            icon="refresh"
            label={ai.loading ? '重新生成中' : '重新生成'}
            className={classNames(ai.loading && 'lookup-spinning')}
            disabled={ai.loading}
            onClick={ai.retry}
          />
        )}
        {card && <QuickCardStar {...card} />}
        {onBack ? (
          <LookupActionWell icon="back" label="返回划词面板" onClick={onBack} />
        ) : (
          <LookupActionWell icon="close" label="取消选词" onClick={onClose} />
        )}
      </div>
    </header>
  )
}

function LookupActionWell(props: ComponentProps<typeof IconButton>) {
  // `props` come last, so a caller can override `soft` and `size`.
  return <IconButton soft size={20} {...props} />
}

function TranslationTitle() {
  return (
    <div className="lookup-translation-title">
      <Icon name="globe" size={20} />
      <h2>翻译</h2>
      <span className="pill" role="img" aria-label="英语翻译为中文">
        EN → 中文
      </span>
    </div>
  )
}

/**
 * An undo on offer outranks the other states: the star is filled, a tap runs `onUndo`, and the
 * button stays usable even while `pending` is true. Without one, `pending` disables it.
 */
function QuickCardStar({ pending, cardified, onTrigger, undo }: QuickCardControl) {
  const restingLabel = cardified ? '已加入学习' : '加入学习'
  const label = pending ? '制卡中…' : restingLabel
  const isFilled = undo !== null || cardified
  return (
    <span className="lookup-star" data-filled={isFilled} data-fresh={undo !== null}>
      <LookupActionWell
        icon={isFilled ? 'star-full' : 'star-plus'}
        label={undo ? '撤销本次添加' : label}
        disabled={pending && !undo}
        onClick={undo ? undo.onUndo : onTrigger}
      />
      {undo && <UndoRing {...undo} />}
    </span>
  )
}

function UndoRing({ remainingMs, totalMs }: QuickCardUndo) {
  // A total of 0 gives 0 rather than a division by zero. The circle's length is normalised to 1,
  // so with 1500 of 6000 ms left the ratio is 0.25, the dash offset is 0.75 and a quarter of the
  // ring is drawn.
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
