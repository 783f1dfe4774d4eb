/*
 * Builds the markup of a word card's back: word, pronunciation and definitions. Text values are
 * escaped as they are written in, and parts without a value are left out, though the word and meta
 * elements are written regardless. The last layout of parseCardBack matches these class names,
 * with class as the first attribute, so a change here needs one there that still reads the cards
 * already stored.
 */
import { escapeHtml } from '../../utils/markup/escapeHtml'
import { posText } from '../../utils/text/posText'
import type { CardDefinition } from '../schema'

interface CardSummary {
  word?: string
  phonetic?: string
  /** The pronunciation's name in the media store. */
  soundFilename?: string
  definitions?: Pick<CardDefinition, 'pos' | 'text' | 'senseNote'>[]
}

/** The back of a card made from a word. Stored cards hold this text, and readers match it. */
export function buildSummaryHtml(summary: CardSummary): string {
  const { word = '', phonetic, soundFilename, definitions = [] } = summary
  const lines = [
    '<div class="nuvik-summary">',
    `  <div class="nuvik-summary-word">${escapeHtml(word)}</div>`,
    '  <div class="nuvik-summary-meta">',
  ]
  if (soundFilename) {
    lines.push(`    <span class="vesk-play-btn" data-sound="${escapeHtml(soundFilename)}"></span>`)
  }
  if (phonetic) {
    lines.push(`    <span class="nuvik-summary-phonetic">/${escapeHtml(phonetic)}/</span>`)
  }
  lines.push('  </div>')
  // Filtering comes before numbering, so data-def-index counts what is written: with three
  // definitions and an empty second one, the third gets 1.
  const written = definitions.filter(({ text }) => text)
  written.forEach(({ pos, text, senseNote }, index) => {
    lines.push(`  <div class="nuvik-summary-def" data-def-index="${index}">`)
    if (pos) {
      // posClass returns one of five fixed names, so this attribute needs no escaping.
      const className = `nuvik-summary-pos ${posClass(pos)}`
      lines.push(`    <span class="${className}">${escapeHtml(posText(pos))}</span>`)
    }
    // Escaping also keeps a closing tag within the text from ending the span early when the card
    // is read back.
    lines.push(`    <span class="nuvik-summary-def-text">${escapeHtml(text)}</span>`)
    if (senseNote) {
      lines.push(`    <span class="nuvik-summary-sense">${escapeHtml(senseNote)}</span>`)
    }
    lines.push('  </div>')
  })
  lines.push('</div>')
  return lines.join('\n')
}

export function buildWordHeaderHtml(
  word?: string,
  phonetic?: string,
  soundFilename?: string,
): string {
  return buildSummaryHtml({ word, phonetic, soundFilename })
}

/** The first match counts: "num." is taken for a noun. */
export function posClass(pos: string): string {
  // Case, dots and spaces go first: "Adj." becomes "adj", and "vt." becomes "vt", which the test
  // for v accepts. "aux." fits none and falls to pos-other.
  const tag = pos.toLowerCase().replace(/[.\s]/g, '')
  if (/^(?:n|名)/.test(tag)) return 'pos-n'
  if (/^(?:v|动)/.test(tag)) return 'pos-v'
  if (/^(?:adj|形)/.test(tag)) return 'pos-adj'
  if (/^(?:adv|副)/.test(tag)) return 'pos-adv'
  return 'pos-other'
}

/** The parts of speech that the card editor offers. */
export const POS_OPTIONS = [
  { value: 'n.', label: '名词 noun' },
  { value: 'v.', label: '动词 verb' },
  { value: 'vt.', label: '及物动词' },
  { value: 'vi.', label: '不及物动词' },
  { value: 'adj.', label: '形容词 adjective' },
  { value: 'adv.', label: '副词 adverb' },
  { value: 'prep.', label: '介词 preposition' },
  { value: 'conj.', label: '连词 conjunction' },
  { value: 'pron.', label: '代词 pronoun' },
  { value: 'det.', label: '限定词' },
  { value: 'aux.', label: '助动词' },
  { value: 'phr.', label: '短语 phrase' },
  { value: 'intj.', label: '感叹词' },
]
