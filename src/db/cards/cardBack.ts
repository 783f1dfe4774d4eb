/*
 * Turns stored card text back into fields. A card's back goes through the layouts one after
 * another until one yields a definition, while examples, source and notes are looked up by the tag
 * and class that hold them. Pieces stay escaped markup until textOf unescapes and trims them, so
 * the patterns have to run before it. Definitions kept in a field of their own take a separate
 * path, as JSON or plain lines, with no unescaping.
 */
import { unescapeHtml } from '../../utils/markup/escapeHtml'
import { posOfText } from '../../utils/text/posText'
import type { CardDefinition } from '../schema'

interface ParsedCardBack {
  definitions?: CardDefinition[]
  example?: string
  extraExample?: string
  source?: string
  notes?: string
}

/** One definition as the markup of a layout holds it, still escaped. */
interface RawDefinition {
  pos?: string
  text?: string
  senseNote?: string
}

/**
 * Kept as pattern source because two layouts build it into larger patterns. Its one capture group
 * is why the part of speech comes before the text in their matches.
 */
const BADGE = '<span\\s+class="nuvik-badge">([a-z]+\\.?)</span>'
const SUMMARY_POS = /<span\s+class="nuvik-summary-pos[^"]*">([\s\S]*?)<\/span>/i

/** The layouts in which versions of the app stored definitions, in the order they are tried. */
const definitionLayouts: ((back: string) => RawDefinition[])[] = [
  (back) => {
    const grid = contentsOf(back, 'div', 'definitions-grid', 'i')[0] ?? ''
    const entries = new RegExp(`${BADGE}<span\\s+class="def-text">([\\s\\S]*?)</span>`, 'gi')
    return Array.from(grid.matchAll(entries), ([, pos, text]) => ({ pos, text }))
  },
  (back) => {
    const entry = new RegExp(`^\\s*(?:${BADGE})?([\\s\\S]*)$`, 'i')
    return contentsOf(back, 'div', 'definition-content', 'i').map((content) => {
      const [, pos, text] = entry.exec(content) ?? []
      return { pos, text }
    })
  },
  (back) =>
    contentsOf(back, 'p', 'definition', 'i').map((content) => {
      const [, pos, text] = /^(?:<i>([^<]*)<\/i>\s*)?([\s\S]*)$/i.exec(content) ?? []
      return { pos, text }
    }),
  (back) => {
    // The open attribute part lets data-def-index through, which contentsOf would refuse.
    const entries = back.matchAll(/<div\s+class="nuvik-summary-def"[^>]*>([\s\S]*?)<\/div>/gi)
    return Array.from(entries, ([, content = '']) => ({
      pos: posOfText(SUMMARY_POS.exec(content)?.[1] ?? ''),
      text: contentsOf(content, 'span', 'nuvik-summary-def-text', 'i')[0],
      senseNote: contentsOf(content, 'span', 'nuvik-summary-sense', 'i')[0],
    }))
  },
]

/** Reads the back of a card made by any version of the app. */
export function parseCardBack(back: string | null | undefined): ParsedCardBack {
  if (!back) return {}
  const [example, extraExample] = examplesOf(back)
  return withoutMissing({
    definitions: definitionsOf(back),
    example,
    extraExample,
    source: sourceOf(back),
    notes: textOf(contentsOf(back, 'div', 'notes-line')[0] ?? contentsOf(back, 'p', 'notes')[0]),
  })
}

/** Reads the definitions field of a card or a staged word: JSON, or one line a definition. */
export function parseStoredDefinitions(stored: string | null | undefined): CardDefinition[] {
  if (!stored) return []
  try {
    const entries: unknown = JSON.parse(stored)
    if (Array.isArray(entries)) return entries.filter(isDefinition)
  } catch {
    // Plain text of an older record.
  }
  const lines = stored.split(/\r?\n/).filter((line) => line.trim())
  // A lone line stays whole: "n. cat" gives an empty pos and the text "n. cat", whereas with a
  // second line "v. run" the two are split into n. with cat and v. with run.
  if (lines.length <= 1) return [{ pos: '', text: stored }]
  return lines.map((line) => {
    const [, pos = '', text = line] = /^([a-z]+\.)\s*(.*)$/.exec(line) ?? []
    return { pos, text }
  })
}

function definitionsOf(back: string): CardDefinition[] | undefined {
  for (const layout of definitionLayouts) {
    const definitions = new Map<string, CardDefinition>()
    for (const entry of layout(back)) {
      const text = textOf(entry.text)
      // The first of two equal texts wins and keeps its own part of speech and note.
      if (!text || definitions.has(text)) continue
      const senseNote = textOf(entry.senseNote)
      definitions.set(text, { pos: textOf(entry.pos) ?? '', text, ...(senseNote && { senseNote }) })
    }
    if (definitions.size) return [...definitions.values()]
  }
  return undefined
}

function examplesOf(back: string): (string | undefined)[] {
  const examples = contentsOf(back, 'div', 'ex-content')
  if (examples.length) {
    // Marks go before unescaping, or an escaped mark tag that belongs to the sentence itself would
    // be stripped as well.
    return examples.map((example) => textOf(example.replace(/<\/?mark\b[^>]*>/gi, '')))
  }
  return [firstInside(contentsOf(back, 'p', 'sentence'), /^"([\s\S]*)"$/)]
}

function sourceOf(back: string): string | undefined {
  const title = /^——《([\s\S]*)》$/
  return (
    firstInside(contentsOf(back, 'div', 'source-line'), title) ??
    firstInside(contentsOf(back, 'p', 'source'), title)
  )
}

/** What stands inside the first content that has the form of the pattern. */
function firstInside(contents: string[], pattern: RegExp): string | undefined {
  for (const content of contents) {
    const match = pattern.exec(content)
    if (match) return textOf(match[1])
  }
  return undefined
}

function contentsOf(html: string, tag: string, className: string, flags = ''): string[] {
  // The class has to be the tag's only attribute and match in full. The content ends at the first
  // closing tag of that name, so an element with another of its own kind inside would be cut
  // short. The g flag is required, as matchAll throws without it.
  const element = new RegExp(`<${tag}\\s+class="${className}">([\\s\\S]*?)</${tag}>`, `g${flags}`)
  return Array.from(html.matchAll(element), ([, content = '']) => content)
}

function textOf(html: string | undefined): string | undefined {
  // Blank text counts as missing, so callers test for undefined alone.
  return html === undefined ? undefined : unescapeHtml(html).trim() || undefined
}

function withoutMissing(back: ParsedCardBack): ParsedCardBack {
  return Object.fromEntries(Object.entries(back).filter(([, value]) => value !== undefined))
}

function isDefinition(entry: unknown): entry is CardDefinition {
  // JSON may hold null, which cannot be destructured; numbers and strings merely yield undefined
  // fields.
  const { pos, text } = (entry ?? {}) as Partial<CardDefinition>
  return typeof pos === 'string' && typeof text === 'string'
}
