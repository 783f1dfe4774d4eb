import {
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react'
import { getThemeState, resolveTheme, subscribeTheme } from '../../platform/theme/themeStore'
import { classNames } from '../../utils/classNames'
import { playCardAudio } from '../media/cardAudio'
import { useFaceMedia } from '../media/useFaceMedia'
import { faceMarkup } from './faceMarkup'
import { answerKey, answerTap, ensureFacePage, showFace } from './facePage'
import { faceSheets } from './faceSheets'
import { stripSummaryHeader } from './summaryMarkup'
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
  const host = useRef<HTMLDivElement>(null)
  const isDark = resolveTheme(useSyncExternalStore(subscribeTheme, getThemeState)) === 'dark'
  const isStudy = layout === 'study'
  const detail = isSummaryCard && detailContent
  // Cards of former versions have no summary: what their sides say stands nowhere else.
  const hidesHeader = isStudy && (isSummaryCard || stripSummaryHeader(html).stripped)
  const hidesDefinitions = isSummaryCard && (isStudy || Boolean(detailContent))

  const { media, sounds } = useFaceMedia(html, soundFilename)
  const [firstSound] = sounds
  const face = useMemo(() => {
    const without = { header: hidesHeader, definitions: hidesDefinitions }
    return faceMarkup({ html, isNuvik, word, phonetic, soundFilename: firstSound, without }, media)
  }, [html, isNuvik, word, phonetic, firstSound, hidesHeader, hidesDefinitions, media])
  useLayoutEffect(() => showFace(ensureFacePage(host.current!), face.html), [face.html])
  const packMarkup = isNuvik || isSummaryCard ? '' : html
  useLayoutEffect(() => {
    host.current!.shadowRoot!.adoptedStyleSheets = faceSheets(css, face.styles, packMarkup)
  }, [css, face.styles, packMarkup])
  // Templates know the card by the first name, the app's own styles by the second.
  const classes = classNames('card', 'anki-card', isDark && 'nightMode night_mode', className)
  useLayoutEffect(() => {
    ensureFacePage(host.current!).className = classes
  }, [classes])

  // A side plays once, as soon as its sound is there, and once more for each new key.
  const played = useRef<{ sounds?: string[]; key?: string }>({})
  const key = isStudy ? replayAudioKey : undefined
  const url = firstSound && media.sounds.get(firstSound)
  useEffect(() => {
    if (!autoPlay || !url) return
    if (played.current.sounds === sounds && played.current.key === key) return
    played.current = { sounds, key }
    playCardAudio(url)
  }, [autoPlay, url, sounds, key])

  return (
    <div
      className={classNames(
        'card-face',
        !isStudy && 'card-face-centred',
        isSummaryCard && 'is-summary',
      )}
    >
      <div className="card-face-body">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it answers for the buttons inside */}
        <div
          ref={host}
          hidden={!face.html}
          onClick={({ nativeEvent }) => answerTap(nativeEvent)}
          onKeyDown={({ nativeEvent }) => answerKey(nativeEvent)}
        />
        {detail}
      </div>
    </div>
  )
}
