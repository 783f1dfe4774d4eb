import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react'
import { getThemeState, resolveTheme, subscribeTheme } from '../../shell/theme/themeStore'
import { classNames } from '../../utils/classNames'
import { playCardAudio, playSoundFile } from './cardAudio'
import { faceCss } from './faceCss'
import { faceMarkup } from './faceMarkup'
import { useFaceMedia } from './useFaceMedia'
import './cardRenderer.css'

interface CardRendererProps {
  /** One side of a card. */
  html: string
  className?: string
  /** The styles of the card's template. */
  css?: string
  /** Plays the first sound when the side is shown. */
  autoPlay?: boolean
  word?: string
  phonetic?: string
  /** The card was made by the app. */
  isNuvik?: boolean
  soundFilename?: string
  /** The back holds the app's summary of the word. */
  isSummaryCard?: boolean
  /** Shown below a summary card. */
  detailContent?: ReactNode
  /** In study the page shows the word and its definitions in its own way. */
  layout?: 'card' | 'study'
  /** Another key plays the first sound again; for study. */
  replayAudioKey?: string
}

/** Draws one side of any card, with its sounds, pictures and styles. */
export function CardRenderer({
  html,
  className,
  css,
  autoPlay = false,
  word,
  phonetic,
  isNuvik = false,
  soundFilename,
  isSummaryCard = false,
  detailContent,
  layout = 'card',
  replayAudioKey,
}: CardRendererProps) {
  const card = useRef<HTMLDivElement>(null)
  const isDark = resolveTheme(useSyncExternalStore(subscribeTheme, getThemeState)) === 'dark'
  const isStudy = layout === 'study'
  const detail = isSummaryCard && detailContent
  const without = isStudy ? 'header and definitions' : detail ? 'definitions' : 'nothing'

  const { media, sounds } = useFaceMedia(html, soundFilename)
  const [firstSound] = sounds
  const face = useMemo(() => {
    const source = { html, isNuvik, word, phonetic, soundFilename: firstSound, without } as const
    return faceMarkup(source, media)
  }, [html, isNuvik, word, phonetic, firstSound, without, media])
  const styles = useMemo(() => faceCss(css, face.styles), [css, face.styles])
  useLayoutEffect(() => showFace(card.current!, face.html), [face.html])

  // A side plays once, as soon as its sound is there, and once more for each new key.
  const played = useRef<{ sounds?: string[]; key?: string }>({})
  const key = isStudy ? replayAudioKey : undefined
  const address = firstSound && media.sounds.get(firstSound)
  useEffect(() => {
    if (!autoPlay || !address) return
    if (played.current.sounds === sounds && played.current.key === key) return
    played.current = { sounds, key }
    playCardAudio(address)
  }, [autoPlay, address, sounds, key])

  return (
    <div
      className={classNames(
        'card-face',
        !isStudy && 'card-face-centred',
        isSummaryCard && 'is-summary',
      )}
    >
      <style>{styles.text}</style>
      <div className="card-face-body">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it answers for the buttons inside */}
        <div
          ref={card}
          data-styles={styles.id}
          className={classNames('anki-card', isDark && 'nightMode night_mode', className)}
          onClick={answerTap}
          onKeyDown={answerKey}
        />
        {detail}
      </div>
    </div>
  )
}

function showFace(card: HTMLElement, html: string): void {
  card.innerHTML = html
  for (const button of card.querySelectorAll<HTMLElement>('.vesk-play-btn')) {
    button.role = 'button'
    button.tabIndex = 0
    button.ariaLabel = '播放发音'
  }
  // These two sections of dictionary templates open without naming themselves.
  for (const id of ['vocab', 'collins']) {
    card.querySelector(`#${id}`)?.setAttribute('data-section-id', id)
  }
}

function answerTap(event: MouseEvent<HTMLElement>): void {
  const target = event.target as Element
  const link = target.closest('a')?.getAttribute('href')
  // A relative address would leave the page for another place in the app.
  if (link && !/^https?:/i.test(link)) event.preventDefault()

  const sound = target.closest<HTMLElement>('.vesk-play-btn[data-sound]')?.dataset.sound
  if (sound) {
    playSoundFile(sound).catch(() => {})
    return
  }
  const section = target.closest<HTMLElement>('.section[data-section-id]')?.dataset.sectionId
  const extension =
    section && event.currentTarget.querySelector<HTMLElement>(`#${CSS.escape(`ext_${section}`)}`)
  if (extension) {
    extension.style.display = extension.style.display === 'none' ? 'block' : 'none'
  }
}

function answerKey(event: KeyboardEvent): void {
  const target = event.target as HTMLElement
  if (target.role !== 'button' || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  target.click()
}
