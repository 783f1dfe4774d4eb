/*
 * Shapes the texts of an AI answer for display. `collectPartial` keeps one record in a closure;
 * each event makes a changed copy of it and hands the whole copy to `onChange`, so a record that
 * was handed out before does not alter. Finished meanings pass through `usableMeaning`, which
 * blanks a text that is too long or ends like a sentence.
 */
import type { AiStreamCallbacks, AiStreamPartial } from './aiParseTypes'
import { isParticleWord } from './selectionKind'

export const LONGEST_MEANING = 20

const POS_LABELS: ReadonlyMap<string, string> = new Map([
  ['n.', '名词'],
  ['v.', '动词'],
  ['adj.', '形容词'],
  ['adv.', '副词'],
  ['prep.', '介词'],
  ['conj.', '连词'],
  ['pron.', '代词'],
  ['det.', '限定词'],
  ['num.', '数词'],
  ['int.', '感叹词'],
  ['aux.', '助动词'],
  ['phr.', '短语'],
])

/** Where the text of each leg goes. */
const LEG_FIELDS = {
  brief: 'meaning',
  sense: 'wordSense',
  translate: 'sentenceTranslation',
} as const

export const EMPTY_AI_RESULT: AiStreamPartial = {
  pos: '',
  meaning: '',
  wordSense: '',
  sentenceTranslation: '',
  briefReady: false,
}

/** A model sometimes answers with a whole sentence where a short meaning was asked for. */
function isUnusableMeaning(text: string): boolean {
  const meaning = text.trim()
  return !meaning || meaning.length > LONGEST_MEANING || /[。！？!?]$/.test(meaning)
}

export function usableMeaning(text: string): string {
  // Returned untrimmed, so a space before the next piece is not lost.
  return isUnusableMeaning(text) ? '' : text
}

/** One of the known tags, or empty. */
export function normalizeAiPos(tag: string, lemma: string, phraseMode: boolean): string {
  const pos = tag.trim().toLowerCase()
  // `N.` gives `n.`, while `noun` gives an empty tag.
  return POS_LABELS.has(pos) && !phraseMode && !isParticleWord(lemma) ? pos : ''
}

export function posLabelZh(tag: string): string {
  return POS_LABELS.get(tag) ?? ''
}

/** Stream callbacks that add the arriving text to a record and report all of it after each event. */
export function collectPartial(
  known: AiStreamPartial,
  onChange: (partial: AiStreamPartial) => void,
): AiStreamCallbacks {
  let partial = known
  const update = (change: Partial<AiStreamPartial>) => {
    partial = { ...partial, ...change }
    onChange(partial)
  }
  return {
    onDelta(leg, piece) {
      const text = partial[LEG_FIELDS[leg]] + piece
      const mustCheck = leg === 'brief' && !partial.briefReady && text.length >= 2
      update({ [LEG_FIELDS[leg]]: mustCheck ? usableMeaning(text) : text })
    },
    onLegDone(leg, text) {
      // The full text replaces the sum of the deltas, and a refused brief leaves `briefReady`
      // false.
      if (leg !== 'brief') update({ [LEG_FIELDS[leg]]: text })
      else update({ meaning: usableMeaning(text), briefReady: !isUnusableMeaning(text) })
    },
    onWordDelta(part, text) {
      // Each word delta replaces the text before it, where `onDelta` appends.
      if (part === 'meaning') update({ meaning: usableMeaning(text), briefReady: true })
      else update(part === 'pos' ? { pos: text } : { wordSense: text })
    },
    onWordDone(pos, meaning, sense) {
      // An empty field or a refused meaning leaves the former text in place.
      update({
        pos: pos || partial.pos,
        meaning: usableMeaning(meaning) || partial.meaning,
        wordSense: sense || partial.wordSense,
        briefReady: true,
      })
    },
  }
}
