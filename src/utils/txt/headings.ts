export interface TxtLine {
  trimmed: string
  start: number
  /** The offset of its line feed, or the length of the text. */
  end: number
}

export interface ChapterHeading extends TxtLine {
  /** Its place among the lines. */
  index: number
}

/** How a text writes its headings. */
export interface HeadingStyle {
  isNumbered: (line: string) => boolean
  standalone: RegExp
  /** The line above a printed table of contents. */
  contents: RegExp
  /** Chinese texts often have no blank lines at all. */
  needsBlankAbove: (heading: string) => boolean
  /** The entries of a contents list can be long, too. */
  isRunningText: (line: string) => boolean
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

const PART_NAME = 'CHAPTER|LETTER|BOOK|PART|VOLUME|SECTION|STAVE|CANTO|SONNET|ACT|SCENE'
const NUMBERED_HEADING = new RegExp(`^(?:${PART_NAME})[ \\t]+(?:\\d+|[IVXLCDM]+)\\b`, 'i')
const STANDALONE_HEADING =
  /^(?:PROLOGUE|EPILOGUE|PREFACE|FOREWORD|AFTERWORD|INTRODUCTION|APPENDIX)[.:]?$/i
const DOT_LEADER = /\.\.[ \t]*\d{1,4}$/

const NUMBER_WORD = `(?:${[
  'one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|thirteen|fourteen|fifteen',
  'sixteen|seventeen|eighteen|nineteen|twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety|hundred',
  'first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|eleventh|twelfth|last',
].join('|')})`
const WORDED_HEADING = new RegExp(
  `^(?:${PART_NAME})[ \\t]+(?:the[ \\t]+)?${NUMBER_WORD}(?:(?:[ \\t-]|and)+${NUMBER_WORD})*\\b`,
  'i',
)
/** A title that follows without a space is short, or any line that begins with "第二章里" would be one. */
const CHINESE_HEADING =
  /^(?:正文\s*)?第\s*[\d０-９〇零一二两兩三四五六七八九十百千]+\s*(?:[章回节節卷集篇幕话話]|部分?)(?:[\s:：.．·—-].*|.{0,15})$/
const CHINESE_SENTENCE = /[。，、；！？…”」』]$/

/** "Chapter 12", "Part IV. The Storm". */
export const NUMERALS: HeadingStyle = {
  isNumbered: (line) => NUMBERED_HEADING.test(line),
  standalone: STANDALONE_HEADING,
  contents: /^CONTENTS[.:]?$/i,
  needsBlankAbove: () => true,
  isRunningText: (line) => line.length >= TOC_END_MIN_LINE_CHARS,
}

/** "Chapter Twelve", "Part the First", "第十二章 风暴". */
export const NUMBER_WORDS: HeadingStyle = {
  isNumbered: (line) => isWorded(line) || isChinese(line),
  standalone: new RegExp(
    `${STANDALONE_HEADING.source}|^(?:序[章言幕]?|楔子|引[子言]|前言|尾[声聲]|[终終]章|[后後][记記]|附[录錄])$`,
    'i',
  ),
  contents: /^(?:CONTENTS[.:]?|目\s*[录錄])$/i,
  needsBlankAbove: (heading) => /^[a-z]/i.test(heading),
  isRunningText: (line) => NUMERALS.isRunningText(line) || CHINESE_SENTENCE.test(line),
}

/** "Part one of the plan" is no heading. */
function isWorded(line: string): boolean {
  const [name] = WORDED_HEADING.exec(line) ?? []
  return name !== undefined && !/^[ \t]+[a-z]/.test(line.slice(name.length))
}

function isChinese(line: string): boolean {
  return CHINESE_HEADING.test(line) && !/[。，、；]$/.test(line)
}

export function splitTxtLines(text: string): TxtLine[] {
  let start = 0
  return text.split('\n').map((content) => {
    const line = { trimmed: content.trim(), start, end: start + content.length }
    start = line.end + 1
    return line
  })
}

export function findChapterHeadings(lines: TxtLine[], style: HeadingStyle): ChapterHeading[] {
  const headings: ChapterHeading[] = []
  lines.forEach((line, index) => {
    const { trimmed } = line
    if (trimmed.length > HEADING_MAX_LINE_CHARS) return
    if (lines[index - 1]?.trimmed && style.needsBlankAbove(trimmed)) return
    if (style.isNumbered(trimmed) || style.standalone.test(trimmed)) {
      headings.push({ ...line, index })
    }
  })
  return headings
}

/** From the contents line to the first heading that has running text below it. */
export function findContentsRegion(
  lines: TxtLine[],
  headings: ChapterHeading[],
  style: HeadingStyle,
): ContentsRegion | undefined {
  const titled = lines.findIndex(({ trimmed }) => style.contents.test(trimmed))
  const first = titled >= 0 ? titled : lines.findIndex(({ trimmed }) => DOT_LEADER.test(trimmed))
  if (first < 0) return undefined
  const firstChapter = headings.find(({ index }, at) => {
    if (index <= first || index > first + TOC_SCAN_MAX_LINES) return false
    const next = headings[at + 1]?.index ?? lines.length
    const below = nextNonBlankLine(lines, index)
    // The first of the two may be the chapter's subtitle.
    return [below, nextNonBlankLine(lines, below)].some((line) => {
      if (line >= next) return false
      const { trimmed } = lines[line]!
      const isEntry = style.isNumbered(trimmed) || DOT_LEADER.test(trimmed)
      return !isEntry && style.isRunningText(trimmed)
    })
  })
  if (!firstChapter) return undefined
  const foundBy = titled >= 0 ? 'contents' : 'dot-leader'
  return { start: lines[first]!.start, end: firstChapter.start, foundBy }
}

/** The number of lines when there is none. */
function nextNonBlankLine(lines: TxtLine[], after: number): number {
  let index = after + 1
  while (lines[index]?.trimmed === '') index++
  return index
}
