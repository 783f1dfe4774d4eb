import { styleRulesOf } from './styleRules'

/** One of a book's media queries, and how to put an answer in its place. */
export interface BookQuery {
  text: string
  replace(text: string): void
}

const MISLEADING = /width|height|orientation|aspect-ratio|prefers-color-scheme/i
const COLOR_SCHEME = /\(\s*prefers-color-scheme\s*:\s*(dark|light)\s*\)/gi

/**
 * The queries that a chapter's frame would answer wrongly. It is as wide as all its pages, so a rule for
 * narrow screens that adds a page switches itself off, and on again, without end.
 */
export function findBookQueries(doc: Document): BookQuery[] {
  const inStyles = styleRulesOf(doc).flatMap((rule): BookQuery[] => {
    if (!('media' in rule)) return []
    const { media } = rule
    return [{ text: media.mediaText, replace: (text) => setMedia(media, text) }]
  })
  const inPictures = Array.from(
    doc.querySelectorAll('source[media]'),
    (source): BookQuery => ({
      text: source.getAttribute('media')!,
      replace: (text) => source.setAttribute('media', text),
    }),
  )
  return [...inStyles, ...inPictures].filter(({ text }) => MISLEADING.test(text))
}

/** Answers for the screen, and for light paper: the page's colour is the reader's choice, not the system's. */
export function answerBookQueries(queries: BookQuery[]): void {
  for (const { text, replace } of queries) {
    const onPaper = text.replace(COLOR_SCHEME, (_, scheme: string) =>
      scheme.toLowerCase() === 'light' ? '(min-width: 0)' : '(max-width: 0)',
    )
    replace(matchMedia(onPaper).matches ? 'all' : 'not all')
  }
}

/** The same text again would make the browser compute the styles of the whole chapter anew. */
function setMedia(media: MediaList, text: string): void {
  if (media.mediaText !== text) media.mediaText = text
}
