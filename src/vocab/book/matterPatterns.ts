/** What the labels and first words of a book's front and back matter look like. */

const MATTER_LABEL_PATTERNS = [
  /^(cover|back cover|title ?page|copyright|colophon|imprint|dedication|epigraph)/i,
  /^(table of )?contents$/i,
  /^(praise for|also by|from the pages of|the world of)\b/i,
  /^(foreword|preface|chronology|a note on|note on the text)\b/i,
  /^story introduction$/i,
  /^(appendix|appendices)\b/i,
  /^(end)?notes?$|notes\s*(and|&)\s*references/i,
  /glossar|language note|word list|vocabulary/i,
  /^index$/i,
  /about the (author|bookworms|publisher|series)\b/i,
  /\bactivit|exercises?\b|(before|while|after) reading|project work|answer key/i,
  /comments? (&|and) questions|for further reading|inspired by|reading group|discussion questions/i,
  /^((selected )?bibliography|references)$/i,
  /^acknowledg/i,
  /original ending\b/i,
]

/**
 * These are tried on a text's opening rather than on a label, so most end in a word boundary
 * instead of the end of the text: "Notes on the names" matches, "Noted" does not.
 */
const NOTES_OPENING_PATTERNS = [
  /^((foot|end)?notes?|glossary|appendix|index)\b/i,
  /^acknowledg/i,
  /^(from the pages of|the world of)\b/i,
]

/**
 * The first may match anywhere in the opening, since a title can stand before it. Bare "contents"
 * is too common a word for that and must come first.
 */
const CONTENTS_OPENING_PATTERNS = [/table of contents/i, /^contents\b/i]

/**
 * A numeral needs a space and some further text after it: "IV. The Storm" matches by the third
 * pattern, a bare "IV" does not. "Preface" and "Foreword" pass both isChapterLabel and
 * isMatterLabel, so the two answers do not exclude each other.
 */
const CHAPTER_LABEL_PATTERNS = [
  /^(chapter|part|book|section|prologue|epilogue|conclusion)\b/i,
  /^(introduction|foreword|preface|afterword)\b/i,
  /^\s*[IVXLCDM]+\s*[.:：\-–—]?\s+\S/i,
  /^(volume|vol\.?|book)\s+([IVXLCDM]+|\d+)\b/i,
]

export const FRONT_MATTER_HINT_RE = /^(preface|foreword|the world of|from the pages of)\b/i

/**
 * The anchors bind "chronology" alone; the other phrases may stand anywhere in a label.
 */
export const AUTHOR_ANCHOR_LABEL_RE =
  /about the author|note on the text|about the bookworms|^chronology$/i

/**
 * The end anchor belongs to "notes" and "reviews": "Textual Notes" matches, "Notes from
 * Underground" does not.
 */
export const TAIL_SECTION_LABEL_RE =
  /appendix|glossary|acknowledg|about the|further reading|bibliography|chronology|emendations|filmography|in popular culture|afterword|note on the text|(notes|reviews)$|^index$/i

export const isMatterLabel = matchesAny(MATTER_LABEL_PATTERNS)
export const isChapterLabel = matchesAny(CHAPTER_LABEL_PATTERNS)
export const isNotesOpening = matchesAny(NOTES_OPENING_PATTERNS)
export const isContentsOpening = matchesAny(CONTENTS_OPENING_PATTERNS)

/** Such as "Emma * Persuasion * …" on a publisher's page. */
export function isStarSeparatedList(opening: string): boolean {
  // Only the first title is checked, up to the star with a space on both sides. It may have 41
  // characters at most, and a digit in it rules the text out.
  return /^[A-Z][A-Za-z'‘’.,\- ]{0,40}\s\*\s/.test(opening)
}

/**
 * The patterns must stay without the g flag: with it, test() would remember its last position and
 * give different answers for the same text.
 */
function matchesAny(patterns: RegExp[]): (text: string) => boolean {
  return (text) => patterns.some((pattern) => pattern.test(text))
}
