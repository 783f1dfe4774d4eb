interface TxtLine {
  trimmed: string
  start: number
  /** The offset of its line feed, or the length of the text. */
  end: number
}

export interface ChapterHeading extends TxtLine {
  /** Its place among the lines. */
  index: number
}

/** A printed table of contents, whose entries look like headings but start no chapter. */
interface ContentsRegion {
  start: number
  end: number
  foundBy: 'contents' | 'dot-leader'
}

const HEADING_MAX_LINE_CHARS = 80
const TOC_SCAN_MAX_LINES = 1200
/** A heading followed by a line this long starts a real chapter. */
const TOC_END_MIN_LINE_CHARS = 50

const NUMBERED_HEADING =
  /^(?:CHAPTER|LETTER|BOOK|PART|VOLUME|SECTION|STAVE|CANTO|SONNET|ACT|SCENE)[ \t]+(?:\d+|[IVXLCDM]+)\b/i
const STANDALONE_HEADING =
  /^(?:PROLOGUE|EPILOGUE|PREFACE|FOREWORD|AFTERWORD|INTRODUCTION|APPENDIX)[.:]?$/i
const CONTENTS_LINE = /^CONTENTS[.:]?$/i
const DOT_LEADER = /\.\.[ \t]*\d{1,4}$/

export function splitTxtLines(text: string): TxtLine[] {
  let start = 0
  return text.split('\n').map((content) => {
    const line = { trimmed: content.trim(), start, end: start + content.length }
    start = line.end + 1
    return line
  })
}

export function findChapterHeadings(lines: TxtLine[]): ChapterHeading[] {
  const headings: ChapterHeading[] = []
  lines.forEach((line, index) => {
    const { trimmed } = line
    if (trimmed.length > HEADING_MAX_LINE_CHARS || lines[index - 1]?.trimmed) return
    if (NUMBERED_HEADING.test(trimmed) || STANDALONE_HEADING.test(trimmed)) {
      headings.push({ ...line, index })
    }
  })
  return headings
}

/** From the contents line to the first heading that has running text below it. */
export function findContentsRegion(
  lines: TxtLine[],
  headings: ChapterHeading[],
): ContentsRegion | undefined {
  const titled = lines.findIndex(({ trimmed }) => CONTENTS_LINE.test(trimmed))
  const first = titled >= 0 ? titled : lines.findIndex(({ trimmed }) => DOT_LEADER.test(trimmed))
  if (first < 0) return undefined
  const firstChapter = headings.find(({ index }, at) => {
    if (index <= first || index > first + TOC_SCAN_MAX_LINES) return false
    const next = headings[at + 1]?.index ?? lines.length
    const below = nextNonBlankLine(lines, index)
    // The first of the two may be the chapter's subtitle.
    return [below, nextNonBlankLine(lines, below)].some(
      (line) => line < next && isRunningText(lines[line]!),
    )
  })
  if (!firstChapter) return undefined
  const foundBy = titled >= 0 ? 'contents' : 'dot-leader'
  return { start: lines[first]!.start, end: firstChapter.start, foundBy }
}

/** The entries of a contents list can be long, too. */
function isRunningText({ trimmed }: TxtLine): boolean {
  const isEntry = NUMBERED_HEADING.test(trimmed) || DOT_LEADER.test(trimmed)
  return trimmed.length >= TOC_END_MIN_LINE_CHARS && !isEntry
}

/** The number of lines when there is none. */
function nextNonBlankLine(lines: TxtLine[], after: number): number {
  let index = after + 1
  while (lines[index]?.trimmed === '') index++
  return index
}
