/*
 * Builds the data of a word card from what the lookup panel holds. Either the AI's answer or the
 * dictionary entry supplies the sense fields, never a mixture, and the book, word and sentence are
 * added around them. `definition` holds plain text or a JSON list of part of speech and text,
 * whereas `meaning` is HTML, so dictionary text is escaped there.
 */
import { normalizeAiPos } from '../../ai/parse/aiAnswerParts'
import type { AiParseAnswer } from '../../ai/parse/aiParseTypes'
import { isMultiWord, isParticleWord } from '../../ai/parse/selectionKind'
import { hasAiContent } from '../../ai/parse/wordAnalysis'
import type { QuickCardPayload } from '../../db/database'
import type { PosGroup, SenseCandidateGroup } from '../../dictionary/glossLines'
import { sensesInOrder } from '../../dictionary/senses'
import { escapeHtml } from '../../utils/markup/escapeHtml'
import type { ShownEntry } from './shownEntry'
import type { SelectedText } from './useSelection'

type SenseFields = Pick<
  QuickCardPayload,
  'pos' | 'definition' | 'meaning' | 'extraExample' | 'selection'
>

/**
 * The staged word and card for a lookup: from the AI's meaning, else from the first dictionary
 * sense.
 */
export function buildQuickCardPayload(
  book: { id: number; title: string },
  selected: SelectedText,
  shown: ShownEntry,
  ai: AiParseAnswer | null,
): QuickCardPayload | null {
  const isAnswered = ai?.meaning && hasAiContent(ai, shown.candidates[0]?.meaning ?? '')
  // An AI meaning without further content gives way to the dictionary, but still serves when the
  // dictionary has no sense. With neither, the result is null and no card can be made.
  const sense =
    (!isAnswered && dictionarySense(shown)) || (ai?.meaning && aiSense(ai, selected, shown))
  if (!sense) return null
  return {
    word: shown.word,
    inflection: selected.text.toLowerCase(),
    bookId: book.id,
    bookTitle: book.title,
    cfi: selected.cfi ?? '',
    exampleSentence: selected.contextText,
    ...selected.snapshot,
    phonetic: shown.phonetic,
    ...sense,
  }
}

/**
 * The whole answer goes into `definition` and `selection`. Empty strings from the AI become
 * undefined in the optional fields.
 */
function aiSense(ai: AiParseAnswer, selected: SelectedText, shown: ShownEntry): SenseFields {
  // What the AI calls "up" or "off" depends on the verb before it, and would mislead on a card.
  const pos = isParticleWord(shown.word)
    ? ''
    : normalizeAiPos(ai.pos, selected.text, isMultiWord(selected.text))
  return {
    pos,
    definition: JSON.stringify([{ pos, text: ai.meaning }]),
    meaning: '',
    extraExample: '',
    selection: {
      pos,
      text: ai.meaning,
      exampleEn: selected.contextText || undefined,
      exampleZh: ai.sentenceTranslation || undefined,
      senseNote: ai.wordSense || undefined,
    },
  }
}

function dictionarySense({ entry, posGroups }: ShownEntry): SenseFields | null {
  // The first sense in order becomes the card's `selection`; the other fields cover all groups.
  const [sense] = sensesInOrder(posGroups)
  if (!sense) return null
  const groups = posGroups.map((group) => ({
    pos: group.pos || group.posLabel,
    text: textOf(group),
  }))
  // A single group with neither `pos` nor `posLabel` is stored as bare text. One with "adv"
  // becomes [{"pos":"adv","text":"…"}], unescaped because it is JSON and not markup.
  const isPlain = groups.length === 1 && !groups[0]!.pos
  return {
    pos: posGroups.map(({ pos }) => pos).join('/'),
    definition: isPlain ? groups[0]!.text : JSON.stringify(groups),
    meaning: posGroups
      .map((group) => `<p><i>${escapeHtml(group.posLabel)}.</i> ${escapeHtml(textOf(group))}</p>`)
      .join(''),
    extraExample: typeof entry?.x === 'string' ? entry.x : exampleLines(posGroups),
    selection: {
      pos: sense.pos || sense.posLabel,
      text: sense.text,
      exampleEn: sense.example.en,
      exampleZh: sense.example.zh,
    },
  }
}

function textOf({ definitions }: PosGroup): string {
  return definitions.join('；')
}

/**
 * One line for each example, as "Go up. — 上去。". If one language is missing the dash goes too, and
 * an example with neither leaves no blank line.
 */
function exampleLines(groups: SenseCandidateGroup[]): string {
  return groups
    .flatMap(({ examples }) => examples)
    .map(({ en, zh }) => [en, zh].filter(Boolean).join(' — '))
    .filter(Boolean)
    .join('\n')
}
