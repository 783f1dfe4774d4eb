import type { Card } from '../../db/schema'
import { unescapeHtml } from '../../utils/markup/escapeHtml'

type CardSides = Pick<Card, 'front' | 'back'>

const SOUND_TAG = /\[sound:([^\]]+)\]/g

/** An image tag up to its first source, whose value stands in one of three ways. */
const IMAGE_SOURCE = /(<img\b[^>]*?\bsrc=)(?:"([^"]*)"|'([^']*)'|([^\s>]+))/gi

/** What comes from elsewhere, not from the media store. */
const OUTSIDE_URL = /^(?:https?:\/\/|data:|blob:)/i

/** The sound files that a card's HTML names, each once. */
export function soundNamesIn(html: string): string[] {
  return [...new Set(Array.from(html.matchAll(SOUND_TAG), ([, name]) => unescapeHtml(name!)))]
}

/** The stored pictures that a card's HTML names, each once. */
export function imageNamesIn(html: string): string[] {
  const names = Array.from(html.matchAll(IMAGE_SOURCE), ([, , double, single, bare]) =>
    fileNameOf(double ?? single ?? bare!),
  )
  return [...new Set(names.filter((name) => name !== undefined))]
}

export function collectSoundRefs(cards: CardSides[]): string[] {
  return collect(cards, soundNamesIn)
}

export function collectImageRefs(cards: CardSides[]): string[] {
  return collect(cards, imageNamesIn)
}

/** Puts a URL in the place of each picture's file name. */
export function replaceImageNames(html: string, urlOf: (name: string) => string): string {
  return html.replace(IMAGE_SOURCE, (tag, before, double, single, bare) => {
    const name = fileNameOf(double ?? single ?? bare)
    if (name === undefined) return tag
    // The whole tag may be the text of an attribute in double quotes.
    const quote = single === undefined ? '"' : "'"
    return before + quote + urlOf(name) + quote
  })
}

function collect(cards: CardSides[], namesIn: (html: string) => string[]): string[] {
  return [...new Set(cards.flatMap(({ front, back }) => [front, back].flatMap(namesIn)))]
}

function fileNameOf(source: string): string | undefined {
  if (!source || OUTSIDE_URL.test(source)) return undefined
  try {
    return decodeURIComponent(unescapeHtml(source))
  } catch {
    return undefined
  }
}
