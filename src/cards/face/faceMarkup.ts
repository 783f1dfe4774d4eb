import { buildWordHeaderHtml } from '../../db/database'
import { escapeHtml, unescapeHtml } from '../../utils/markup/escapeHtml'
import { replaceImageNames } from '../../utils/markup/mediaNames'
import { sanitizeHtml } from '../../utils/markup/sanitizeHtml'
import { mediaFileName } from '../media/mediaMap'
import type { FaceMedia } from '../media/useFaceMedia'
import {
  stripPlayButtons,
  stripSummaryBadge,
  stripSummaryDefinitions,
  stripSummaryHeader,
} from './summaryMarkup'

interface FaceSource {
  /** One side of a card, as stored. */
  html: string
  /** Made by the app, not taken from a card pack. */
  isNuvik: boolean
  word?: string
  phonetic?: string
  /** The sound that plays first. */
  soundFilename?: string
  /** What the screen around the face shows itself. */
  without: { header: boolean; definitions: boolean }
}

/** Holds the place of a picture that is not stored. */
const NO_IMAGE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

const MISSING_SOUND = 'vesk-play-btn vesk-play-btn--missing'

/** A URL in running text may stand this far behind the tag that it belongs to. */
const LONGEST_ATTRIBUTES = 500

/** One side of a card as markup that can be inserted, and the text of the styles that it brings. */
export function faceMarkup(source: FaceSource, media: FaceMedia) {
  const html = withoutShownElsewhere(withWordHeader(source, media), source.without)
  return { html: sanitizeHtml(html, { forShadowTree: true }), styles: stylesIn(html) }
}

/** A front that is nothing but the word gets the same header as a summary. */
function withWordHeader(source: FaceSource, media: FaceMedia): string {
  const { html, isNuvik, word, phonetic, soundFilename } = source
  const face = tidyFace(html, media)
  if (!isNuvik) return face
  if (html.includes('nuvik-summary')) return stripSummaryBadge(face)
  if (!word || stripPlayButtons(face) !== word.trim()) return face
  const header = buildWordHeaderHtml(word, phonetic, soundFilename)
  const isMissing = soundFilename && !media.sounds.has(soundFilename)
  return isMissing ? header.replace('"vesk-play-btn"', `"${MISSING_SOUND}"`) : header
}

function withoutShownElsewhere(html: string, without: FaceSource['without']): string {
  const body = without.header ? stripSummaryHeader(html).body : html
  return without.definitions ? stripSummaryDefinitions(body) : body
}

/** Makes a stored side presentable; the order of the steps matters. */
function tidyFace(html: string, { sounds, images, mediaMap }: FaceMedia): string {
  const withMedia = replaceImageNames(
    html.replace(/\[sound:([^\]]{1,1000})\]/gi, (_, name) => playButton(name, sounds)),
    (name) => images.get(mediaFileName(name, mediaMap)) ?? NO_IMAGE,
  )
  return withMedia
    .replace(/\bonclick="toggle\('([^'"]*)'\)"/g, 'data-section-id="$1"')
    .replace(/<head\b[^>]*>[\s\S]*?<\/head\s*>/gi, '')
    .replace(/<(?:meta|link|body)\b[^>]*(?:>|$)/gi, '')
    .replace(/(?:<br ?\/?>\s*)+/g, '<br>')
    .replace(/^(?:\s*<br ?\/?>)+|(?:<br ?\/?>\s*)+$/gi, '')
    .replace(/<hr ?\/?>\s*/gi, '')
    .replace(/https?:\/\/[^\s"'<>]+/gi, keepInsideTags)
    .trim()
}

function playButton(name: string, sounds: FaceMedia['sounds']): string {
  const filename = unescapeHtml(name)
  const className = sounds.has(filename) ? 'vesk-play-btn' : MISSING_SOUND
  return `<span class="${className}" data-sound="${escapeHtml(filename)}"></span>`
}

/** Bare URLs in the text of a card are no use to the user; attributes keep theirs. */
function keepInsideTags(url: string, offset: number, html: string): string {
  const before = html.slice(Math.max(0, offset - LONGEST_ATTRIBUTES), offset)
  return before.lastIndexOf('=') > before.lastIndexOf('>') ? url : ''
}

function stylesIn(html: string): string {
  if (!/<style\b/i.test(html)) return ''
  const styles = new DOMParser().parseFromString(html, 'text/html').querySelectorAll('style')
  return Array.from(styles, ({ textContent }) => textContent).join('\n')
}
