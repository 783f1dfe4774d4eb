/*
 * Shows the listening state in one of three views, chosen anew from the playback snapshot and a
 * local `expanded` flag on each render. Playback itself is not held here: each press calls a
 * callback from the props, and the result comes back as a new snapshot. The pill and the card
 * share `PlayButton`, and both are reached only when the state is not "idle".
 */
import { useState } from 'react'
import { Button, IconButton } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { useEscapeKey } from '../../ui/overlays/useEscapeKey'
import { TTS_RATES, type TtsPlaybackSnapshot } from './playbackStore'
import { CLOUD_TTS_VOICES } from './speech/cloudSpeech'
import './ttsPanel.css'

interface TtsPanelProps {
  snapshot: TtsPlaybackSnapshot
  /** As the contents name it; empty where they name none. */
  chapterTitle: string
  /**
   * An index into `CLOUD_TTS_VOICES`, not a voice id.
   */
  voiceIndex: number
  onTogglePlay: () => void
  onNext: () => void
  onPrev: () => void
  onStop: () => void
  /**
   * Called with one of `TTS_RATES`.
   */
  onRateChange: (rate: number) => void
  onOpenVoices: () => void
  onSaveSentence: () => void
  /** Given only when the book has a saved listen position. */
  onResumeFromProgress?: () => void
  onDismissResume: () => void
}

/** A resume chip while nothing plays, a pill while listening, and a card when expanded. */
export function TtsPanel(props: TtsPanelProps) {
  // Kept above the three views, so it outlasts a stop: if listening ended with the card open, the
  // next listening opens as a card again while this component stays mounted.
  const [expanded, setExpanded] = useState(false)
  // This check comes before `expanded`, so an open card gives way to the chip as soon as playback
  // is idle.
  if (props.snapshot.state === 'idle') return <ResumeChip {...props} />
  if (expanded) return <Card {...props} onCollapse={() => setExpanded(false)} />
  return <Pill {...props} onExpand={() => setExpanded(true)} />
}

function ResumeChip({ onResumeFromProgress, onDismissResume }: TtsPanelProps) {
  // Without a saved position there is nothing to offer, and an idle panel then draws nothing.
  if (!onResumeFromProgress) return null
  return (
    <div className="tts-panel tts-resume" data-tts-resume="">
      <button type="button" aria-label="从上次进度继续朗读" onClick={onResumeFromProgress}>
        <Icon name="history" size={16} />
        续播
      </button>
      <IconButton icon="close" size={16} label="关闭续播" onClick={onDismissResume} />
    </div>
  )
}

/**
 * The rate and the equalizer come from the snapshot; the bars are drawn only in the state
 * "playing", so a pause removes them.
 */
function Pill({ onExpand, ...props }: TtsPanelProps & { onExpand: () => void }) {
  return (
    <div className="tts-panel tts-pill" data-tts-fab="">
      <PlayButton {...props} />
      {props.snapshot.state === 'playing' && <TtsEqualizerIcon />}
      <span className="num">{props.snapshot.rate}×</span>
      <IconButton icon="chevron-up" size={20} label="展开听书面板" onClick={onExpand} />
      <IconButton icon="close" size={16} label="退出播放模式" onClick={props.onStop} />
    </div>
  )
}

function Card({ onCollapse, ...props }: TtsPanelProps & { onCollapse: () => void }) {
  // `sentence` is empty until the first one arrives. The card then shows a placeholder without
  // `lang`, leaves out the chapter title and hides the button that saves an excerpt.
  const { sentence, rate } = props.snapshot
  // An index outside the list falls back to the first voice, so that `voice.name` below can be
  // read. This relies on the list having at least one entry.
  const voice = CLOUD_TTS_VOICES[props.voiceIndex] ?? CLOUD_TTS_VOICES[0]
  // The card is mounted only while expanded, so the key handling can be on for its whole life.
  useEscapeKey(true, onCollapse)
  return (
    <section className="tts-panel tts-card" data-tts-panel="" aria-label="听书">
      <header>
        <h2>听书</h2>
        <IconButton icon="close" size={16} label="收起听书面板" onClick={onCollapse} />
      </header>
      <div className="tts-transport">
        <IconButton icon="skip-back" size={20} label="上一句" onClick={props.onPrev} />
        <PlayButton {...props} />
        <IconButton icon="skip-forward" size={20} label="下一句" onClick={props.onNext} />
      </div>
      <p className="tts-sentence" lang={sentence ? 'en' : undefined}>
        {sentence?.text ?? '（等待朗读）'}
      </p>
      <p className="tts-status">
        {sentence && props.chapterTitle && (
          <>
            <span lang="en">{props.chapterTitle}</span>
            {' · '}
          </>
        )}
        {statusText(props.snapshot)}
      </p>
      <fieldset className="tts-rates">
        <legend>语速</legend>
        {TTS_RATES.map((choice) => (
          <button
            key={choice}
            type="button"
            aria-pressed={choice === rate}
            onClick={() => props.onRateChange(choice)}
          >
            {choice}×
          </button>
        ))}
      </fieldset>
      <button type="button" className="tts-voice" onClick={props.onOpenVoices}>
        <span>音色</span>
        {voice.name}
        <Icon name="chevron" size={16} />
      </button>
      <footer>
        <Button small onClick={props.onStop}>
          停止朗读
        </Button>
        {sentence && (
          <Button small onClick={props.onSaveSentence}>
            存为摘录
          </Button>
        )}
      </footer>
    </section>
  )
}

/**
 * "idle" never gets here, so any state but "playing" reads as paused. Playing without a sentence
 * means that the first one is still being prepared.
 */
function statusText({ state, sentence }: TtsPlaybackSnapshot): string {
  if (state !== 'playing') return '已暂停'
  return sentence ? '正在朗读' : '正在准备…'
}

function PlayButton({ snapshot, onTogglePlay }: TtsPanelProps) {
  // Any state other than "playing" offers to continue, never to begin: a start from idle is not
  // made with this button.
  const playing = snapshot.state === 'playing'
  return (
    <IconButton
      className="tts-play"
      icon={playing ? 'pause' : 'play'}
      label={playing ? '暂停朗读' : '继续朗读'}
      onClick={onTogglePlay}
    />
  )
}

function TtsEqualizerIcon() {
  return (
    <span className="tts-equalizer" aria-hidden="true">
      {[6, 12, 8, 4].map((height) => (
        <i key={height} style={{ height }} />
      ))}
    </span>
  )
}
