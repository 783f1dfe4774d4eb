import { joinBytes } from '../shared/files/joinBytes'

/** A chapter of the text stream, which the tag of a page break may open. */
export interface MarkupSection {
  /** Offsets in the stream. */
  start: number
  end: number
  /** What is shown: everything behind the page break. */
  bytes: Uint8Array
}

/** An offset that some link names, with the digits as they are written there. */
export interface LinkTarget {
  digits: string
  offset: number
}

/** Turns bytes into a text of the same length, so that places in it are offsets of bytes. */
function toByteString(bytes: Uint8Array): string {
  return new TextDecoder('windows-1252').decode(bytes)
}

export function readMarkup(stream: Uint8Array): {
  sections: MarkupSection[]
  targets: LinkTarget[]
} {
  const text = toByteString(stream)
  return { sections: splitAtPageBreaks(stream, text), targets: findLinkTargets(text) }
}

function splitAtPageBreaks(stream: Uint8Array, text: string): MarkupSection[] {
  const sections: MarkupSection[] = []
  const add = (start: number, contentStart: number, end: number) => {
    sections.push({ start, end, bytes: stream.subarray(contentStart, end) })
  }
  let start = 0
  let contentStart = 0
  const tag = /<\s*(?:mbp:)?pagebreak/gi
  for (let match = tag.exec(text); match; match = tag.exec(text)) {
    const tagEnd = text.indexOf('>', tag.lastIndex) + 1
    if (tagEnd === 0) break
    add(start, contentStart, match.index)
    start = match.index
    contentStart = tagEnd
    tag.lastIndex = tagEnd
  }
  add(start, contentStart, stream.length)
  return sections
}

function findLinkTargets(text: string): LinkTarget[] {
  const digits = new Set<string>()
  for (const match of text.matchAll(/<[^<>]+filepos=['"]?(\d+)/gi)) digits.add(match[1]!)
  return [...digits]
    .map((written) => ({ digits: written, offset: Number(written) }))
    .sort((a, b) => a.offset - b.offset)
}

export function anchorOf({ digits }: LinkTarget): string {
  return `<a id="filepos${digits}"></a>`
}

/** The bytes of a section with a mark at every place that a link names. */
export function withMarks(
  { start, end, bytes }: MarkupSection,
  targets: LinkTarget[],
  toMark: (target: LinkTarget) => Uint8Array,
): Uint8Array {
  const contentStart = end - bytes.length
  const parts: Uint8Array[] = []
  let done = 0
  for (const target of targets) {
    if (target.offset < start || target.offset >= end) continue
    const offset = Math.max(0, target.offset - contentStart)
    parts.push(bytes.subarray(done, offset), toMark(target))
    done = offset
  }
  return parts.length ? joinBytes([...parts, bytes.subarray(done)]) : bytes
}
