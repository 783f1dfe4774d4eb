import { escapeHtml, unescapeHtml } from './escapeHtml'

interface CardSides {
  front: string
  back: string
}

/** The limit leaves room for the longest file name with its characters written as references. */
const SOUND_TAG = /\[sound:([^\]]{1,1000})\]/g

/** An image tag; a ">" inside a quoted value does not end it. */
const IMAGE_TAG = /<img\b(?:[^>=]+|=\s*"[^"]*"|=\s*'[^']*'|=)*/gi

/** The first source of a tag, whose value stands in one of three ways. */
const IMAGE_SOURCE = /(\bsrc=)(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i

/** What comes from elsewhere, not from the media store. */
const OUTSIDE_URL = /^(?:https?:\/\/|data:|blob:)/i

/** The sound files that a card's HTML names, each once. */
export function soundNamesIn(html: string): string[] {
  return [...new Set(Array.from(html.matchAll(SOUND_TAG), ([, name]) => unescapeHtml(name!)))]
}

/** The stored pictures that a card's HTML names, each once. */
export function imageNamesIn(html: string): string[] {
  const names = new Set<string>()
  replaceImageNames(html, (name) => {
    names.add(name)
    return undefined
  })
  return [...names]
}

export function collectSoundRefs(cards: CardSides[]): string[] {
  return collect(cards, soundNamesIn)
}

export function collectImageRefs(cards: CardSides[]): string[] {
  return collect(cards, imageNamesIn)
}

/** The names of all sounds and pictures, each once. */
export function collectMediaRefs(cards: CardSides[]): Set<string> {
  return new Set([...collectSoundRefs(cards), ...collectImageRefs(cards)])
}

/** Puts a URL in the place of each picture's file name; a picture without one stays as it is. */
export function replaceImageNames(
  html: string,
  urlOf: (name: string) => string | undefined,
): string {
  const replaceSource = (
    source: string,
    before: string,
    double?: string,
    single?: string,
    bare?: string,
  ) => {
    const name = fileNameOf(double ?? single ?? bare!)
    const url = name === undefined ? undefined : urlOf(name)
    if (url === undefined) return source
    // The whole tag may be the text of an attribute in double quotes.
    const quote = single === undefined ? '"' : "'"
    return before + quote + url + quote
  }
  return html.replace(IMAGE_TAG, (tag) => tag.replace(IMAGE_SOURCE, replaceSource))
}

/** Writes new names in the place of those that a card's HTML has for its sounds and pictures. */
export function renameMedia(html: string, newNames: ReadonlyMap<string, string>): string {
  const withSounds = html.replace(SOUND_TAG, (tag, name) => {
    const newName = newNames.get(unescapeHtml(name))
    return newName === undefined ? tag : escapeHtml(`[sound:${newName}]`)
  })
  return replaceImageNames(withSounds, (name) => {
    const newName = newNames.get(name)
    return newName === undefined ? undefined : encodeFileName(newName)
  })
}

/** A file name as the value of an attribute, in whatever quotes. */
export function encodeFileName(filename: string): string {
  return filename.replace(
    /[%"'<>]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  )
}

function collect(cards: CardSides[], namesIn: (html: string) => string[]): string[] {
  return [...new Set(cards.flatMap(({ front, back }) => [front, back].flatMap(namesIn)))]
}

function fileNameOf(source: string): string | undefined {
  if (!source || OUTSIDE_URL.test(source)) return undefined
  const name = unescapeHtml(source)
  try {
    return decodeURIComponent(name)
  } catch {
    // Such as "50%.png", which was never encoded.
    return name
  }
}
