/*
 * Reduces a typed book to its readable text: first the parts outside the Project Gutenberg markers
 * go, then dividers, illustration notes, note numbers and emphasis marks. Positions in the result
 * therefore differ from those in the source.
 */
import { normalizeLineEnds } from './decode'

interface CleanedText {
  text: string
  warnings: string[]
}

/**
 * Without the `g` flag, `exec` keeps no position from one book to the next.
 */
const START_MARKER = /^[ \t]*\*{3,}[ \t]*START OF TH(?:E|IS) PROJECT GUTENBERG EBOOK.*$/im
const END_MARKER = /^[ \t]*\*{3,}[ \t]*END OF TH(?:E|IS) PROJECT GUTENBERG EBOOK.*$/im

const DIVIDER_LINE = /^[ \t]*[*\-=_~]{3,}[ \t]*$/gm
/**
 * The limit keeps an unclosed bracket from swallowing text up to some distant one.
 */
const ILLUSTRATION = /\[Illustration\b[^\]]{0,400}\]/gi
const NOTE_REFERENCE = /\[\d{1,3}\]/g
/** Only between word boundaries, so that snake_case stays as it is. */
const EMPHASIS = /(^|[\s([{'"“”‘’—–\-.,;:!?])_([^_\n]+)_(?=$|[\s)\]}'"“”‘’—–\-.,;:!?])/gm

/** The text without licence boilerplate and without the marks of a typed edition. */
export function cleanTxtText(source: string): CleanedText & { pgStripped: boolean } {
  // Line ends come first, since the later search for runs of blank lines knows only line feeds.
  const body = stripGutenbergMarkers(normalizeLineEnds(source))
  const { text, warnings } = stripTxtArtifacts(body.text)
  // Only a cut at both markers yields no warning there, so a text cut at one is not `pgStripped`.
  return {
    text: text.trim(),
    warnings: [...body.warnings, ...warnings],
    pgStripped: body.warnings.length === 0,
  }
}

/** Warns unless both markers stand in the text, in order. */
function stripGutenbergMarkers(text: string): CleanedText {
  const start = START_MARKER.exec(text)
  const end = END_MARKER.exec(text)?.index
  if (!start) {
    if (end === undefined) return { text, warnings: ['pg-markers-absent'] }
    return { text: text.slice(0, end), warnings: ['pg-start-missing'] }
  }
  // The match runs to the end of its line, so the book's name in the marker goes too.
  const bodyStart = start.index + start[0].length
  if (end === undefined) return { text: text.slice(bodyStart), warnings: ['pg-end-missing'] }
  if (end <= start.index) return { text, warnings: ['pg-markers-inverted'] }
  return { text: text.slice(bodyStart, end).trim(), warnings: [] }
}

function stripTxtArtifacts(source: string): CleanedText {
  const warnings: string[] = []
  const undivided = source.replace(DIVIDER_LINE, '')
  if (undivided.length < source.length) warnings.push('divider-lines-removed')
  const unillustrated = undivided.replace(ILLUSTRATION, '')
  if (unillustrated.length < undivided.length) warnings.push('illustration-markers-removed')
  // Blank lines are collapsed last, because the removals above leave empty lines behind.
  const text = unillustrated
    .replace(NOTE_REFERENCE, '')
    .replace(EMPHASIS, '$1$2')
    .replace(/\n{3,}/g, '\n\n')
  return { text, warnings }
}
