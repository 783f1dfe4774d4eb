import type { Events } from '../../../engine/src/protocol'
import { readSetting, writeSetting } from '../../db/database'
import { SETTINGS, type Setting } from '../../db/settingKeys'
import { pageText } from '../../platform/pageTexts/pageText'
import { getPageTextConfig } from '../../platform/pageTexts/pageTextStore'
import { createStore } from '../../utils/store'
import {
  clearTtsPosition,
  loadTtsPosition,
  resolveSavedSentence,
  saveTtsPosition,
  type TtsPosition,
  ttsAnchorOf,
} from './listenPosition'
import { TtsPlaybackStore } from './playbackStore'
import { setPlaybackRate, unlockPlayer } from './speech/audioPlayer'
import { voiceIdOf, voiceIndexOf } from './speech/cloudSpeech'
import {
  getCurrentTtsEngine,
  getLastCloudTtsError,
  prefetchNextSentence,
  speakSentence,
  stopAllSpeech,
} from './speech/speakSentence'
import { getNativeTtsState, type NativeTtsState, openNativeTtsInstall } from './speech/systemSpeech'

/** The page's read-aloud commands; it answers most of them with its current sentence. */
export interface ListenCommands {
  getTtsSentence(reqId: number): void
  ttsHere(): void
  getTtsSentenceList(reqId: number): void
  prepareTtsNext(reqId: number): void
  nextTtsSentence(): void
  prevTtsSentence(): void
  nextTtsSection(): void
  prevTtsSection(): void
  goToTtsSection(sectionIndex: number): void
  ttsFromCfi(cfi: string): void
  stopTts(): void
}

/** `code` is given only when signing in would help. */
export type ListenErrorHandler = (message: string, code?: 'AUTH') => void

const MAX_FAILURES = 3
const RESTORE_TIMEOUT_MS = 5000

/**
 * Listening to one book: pulls a sentence from the page, saves the position, has it spoken and asks
 * for the next. The page owns the sentence cursor and its highlight.
 */
export class ListenLoop {
  readonly playback = new TtsPlaybackStore()
  readonly voiceIndex = createStore(0)
  /** Of the phone's own speech, as last seen after a sentence that it spoke. */
  readonly engineState = createStore<NativeTtsState>('ready')
  /** Whether the book has a saved listen position. */
  readonly hasProgress = createStore(false)

  /** Rises when the sentence being spoken is superseded; its outcome is then ignored. */
  #run = 0
  #failures = 0
  /** Where to go on another time: sentences that were skipped are not heard. */
  #firstUnheard: TtsPosition | null = null
  #restore: { position: TtsPosition; timer: ReturnType<typeof setTimeout> } | null = null
  /** The section of the last reply, when that had no sentence. */
  #emptySection: number | null = null

  constructor(
    private readonly commands: ListenCommands,
    private readonly bookId: number | null,
    private readonly onError: ListenErrorHandler,
  ) {}

  /** Reads the stored rate, voice and position; a failed read leaves the defaults. */
  async load(): Promise<void> {
    const [rate, voice, position] = await Promise.all([
      readSetting(SETTINGS.listenRate).catch(() => null),
      readSetting(SETTINGS.cloudVoice).catch(() => null),
      this.#loadPosition(),
    ])
    if (rate) this.playback.setRate(rate)
    this.voiceIndex.set(voiceIndexOf(voice))
    if (position) this.hasProgress.set(true)
  }

  /** Starts at the page's current sentence. */
  start = (): void => {
    if (!this.playback.isActive()) this.#playFrom(() => this.commands.getTtsSentence(this.#run))
  }

  /** Starts at the first sentence of the visible page. */
  startHere = (): void => {
    if (!this.playback.isActive()) this.#playFrom(() => this.commands.ttsHere())
  }

  restoreFromProgress = async (): Promise<boolean> => {
    unlockPlayer()
    const run = this.#run
    const position = await this.#loadPosition()
    if (!position || run !== this.#run) return false
    this.#playFrom(() => {
      const timer = setTimeout(() => this.#giveUpRestore(), RESTORE_TIMEOUT_MS)
      this.#restore = { position, timer }
      this.commands.goToTtsSection(position.sectionIndex)
      this.commands.getTtsSentenceList(this.#run)
    })
    return true
  }

  clearProgress = async (): Promise<void> => {
    if (this.bookId !== null) await clearTtsPosition(this.bookId)
    this.hasProgress.set(false)
  }

  nextSentence = (): void => this.#playFrom(() => this.commands.nextTtsSentence())

  prevSentence = (): void => this.#playFrom(() => this.commands.prevTtsSentence())

  nextSection = (): void => this.#playFrom(() => this.commands.nextTtsSection())

  /** Goes to the last sentence of the section before. */
  prevSection = (): void => this.#playFrom(() => this.commands.prevTtsSection())

  pause = (): void => {
    this.#silence()
    this.playback.pause()
  }

  /** Speaks the current sentence again from its start. */
  resume = (): void => {
    if (!this.playback.isActive()) return
    unlockPlayer()
    this.playback.resume()
    this.#goOn()
  }

  stop = (): void => {
    this.#silence()
    this.#dropRestore()
    this.#failures = 0
    if (!this.playback.isActive()) return
    this.commands.stopTts()
    this.playback.stop()
  }

  pauseForLookup = (): void => {
    if (!this.playback.isPlaying()) return
    this.#silence()
    this.playback.pauseForLookup()
  }

  resumeAfterLookup = (): void => {
    if (!this.playback.resumeAfterLookup()) return
    const cfi = this.playback.getSnapshot().sentence?.cfi
    if (cfi && this.playback.needsRewind()) this.commands.ttsFromCfi(cfi)
    else this.#goOn()
  }

  /** Audio changes speed at once, system speech with the next sentence. */
  setRate = (value: number): void => {
    const rate = this.playback.setRate(value)
    storeSetting(SETTINGS.listenRate, rate)
    setPlaybackRate(rate)
  }

  setVoice = (index: number): void => {
    const voice = voiceIdOf(index)
    const changed = voice !== this.#cloudVoice
    this.voiceIndex.set(voiceIndexOf(voice))
    storeSetting(SETTINGS.cloudVoice, voice)
    if (!changed || !this.playback.isPlaying()) return
    this.#silence()
    this.#speakAndAdvance()
  }

  /** To be called when speech data may have been installed. */
  refreshVoices = async (): Promise<void> => this.engineState.set('ready')

  installVoiceData = async (): Promise<void> => {
    if (await openNativeTtsInstall()) return
    this.onError('请到系统设置「文字转语音输出」中下载英语语音数据')
  }

  onSentence = ({ text, cfi, sectionIndex, sentenceIndex }: Events['onTtsSentence']): void => {
    // An answer that arrives after a stop would be taken for the first sentence of the next start.
    if (!this.playback.isActive()) return
    if (!text) {
      this.#skipEmptySection(sectionIndex)
      return
    }
    this.#emptySection = null
    const position = { sectionIndex, sentenceIndex }
    this.playback.onSentence({ text, cfi, position })
    if (!this.#restore) {
      this.#firstUnheard ??= { ...position, anchor: ttsAnchorOf(text) }
      this.#savePosition(this.#firstUnheard)
      this.#speakAndAdvance()
    } else if (sectionIndex === this.#restore.position.sectionIndex) {
      this.commands.getTtsSentenceList(this.#run)
    }
  }

  onSentenceList = ({ sectionIndex, sentences }: Events['onTtsSentenceList']): void => {
    const saved = this.#restore?.position
    if (saved?.sectionIndex !== sectionIndex) return
    this.#dropRestore()
    const target = resolveSavedSentence(saved, sentences)
    if (!target) {
      this.#speakAndAdvance()
      return
    }
    const { text, cfi, sentenceIndex } = target
    this.playback.onSentence({ text, cfi, position: { sectionIndex, sentenceIndex } })
    this.commands.ttsFromCfi(cfi)
  }

  onTtsPrepare = ({ text }: Events['onTtsPrepare']): void => {
    prefetchNextSentence(text, { cloudVoice: this.#cloudVoice })
  }

  get #cloudVoice() {
    return voiceIdOf(this.voiceIndex.get())
  }

  /** Plays the sentence with which the page answers `move`. */
  #playFrom(move: () => void): void {
    this.#silence()
    this.#dropRestore()
    this.#emptySection = null
    this.#firstUnheard = null
    unlockPlayer()
    this.playback.start()
    move()
  }

  /** A pause may have come before the page found a first sentence. */
  #goOn(): void {
    if (this.playback.getSnapshot().sentence) this.#speakAndAdvance()
    else if (!this.#restore) this.#playFrom(() => this.commands.ttsHere())
  }

  async #speakAndAdvance(): Promise<void> {
    const { sentence, rate } = this.playback.getSnapshot()
    if (!sentence || !this.playback.isPlaying() || this.#restore) return
    const run = this.#run
    this.commands.prepareTtsNext(run)
    const outcome = await speakSentence(sentence.text, {
      rate,
      cloudVoice: this.#cloudVoice,
      onPausedChange: this.#followPause,
    })
    if (run !== this.#run || !this.playback.isPlaying() || outcome === 'stopped') return
    if (getCurrentTtsEngine() === 'system') this.engineState.set(getNativeTtsState())
    if (outcome === 'failed') {
      this.#reportFailure()
    } else {
      this.#failures = 0
      this.#firstUnheard = null
    }
    if (this.playback.isPlaying()) this.commands.nextTtsSentence()
  }

  /** A call or the headphones pause the clip itself; it goes on by them or by a tap. */
  readonly #followPause = (isPaused: boolean): void => {
    if (isPaused) this.playback.pause()
    else if (!this.playback.isPlaying()) this.playback.resume()
  }

  /** Stops the listening unless the sentence can simply be skipped. */
  #reportFailure(): void {
    const cloudError = getLastCloudTtsError()
    if (cloudError?.code === 'AUTH') {
      this.stop()
      this.onError(cloudError.message || '请登录后使用听书', 'AUTH')
    } else if (++this.#failures >= MAX_FAILURES) {
      this.stop()
      this.onError(
        cloudError?.code === 'NETWORK' ? `${cloudError.message}，听书已停止` : noEngineMessage(),
      )
    } else {
      this.onError('这句没能合成出来，已跳过')
    }
  }

  /** The same section twice without a sentence is the end of the book. */
  #skipEmptySection(sectionIndex: number): void {
    if (!this.playback.isPlaying()) return
    if (sectionIndex === this.#emptySection) {
      // After its last sentence there is nothing to go on with, unless that was skipped.
      if (this.playback.getSnapshot().sentence && !this.#firstUnheard) void this.clearProgress()
      this.stop()
      return
    }
    this.#emptySection = sectionIndex
    this.commands.nextTtsSection()
  }

  /** The saved section could not be opened. */
  #giveUpRestore(): void {
    this.#dropRestore()
    if (this.playback.getSnapshot().sentence) this.#speakAndAdvance()
    else this.stop()
  }

  #dropRestore(): void {
    clearTimeout(this.#restore?.timer)
    this.#restore = null
  }

  #silence(): void {
    this.#run++
    if (this.playback.isActive()) stopAllSpeech()
  }

  async #loadPosition(): Promise<TtsPosition | null> {
    return this.bookId === null ? null : loadTtsPosition(this.bookId)
  }

  async #savePosition(position: TtsPosition): Promise<void> {
    if (this.bookId === null) return
    if (await saveTtsPosition(this.bookId, position)) this.hasProgress.set(true)
  }
}

function noEngineMessage(): string {
  switch (getNativeTtsState()) {
    case 'no-voices':
      return '本机未安装英语语音数据，请在系统「文字转语音输出」中下载'
    case 'unavailable':
      return '设备语音引擎不可用，请在系统「文字转语音输出」中启用'
    default:
      return pageText(getPageTextConfig(), 'reader', 'ttsFailed', '设备语音引擎不可用，听书已停止')
  }
}

function storeSetting<Value>(setting: Setting<Value>, value: NoInfer<Value>): void {
  writeSetting(setting, value).catch((error) => console.warn('[TTS] setting not stored:', error))
}
