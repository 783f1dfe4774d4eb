import { collapseSpaces } from '../../utils/text/collapseSpaces'

const SENTENCE_ABBREVIATION_RE =
  /\b(?:Mr|Mrs|Ms|Dr|Prof|St|Jr|Sr|etc|vs|No|Fig|al|e\.g|i\.e|U\.S)\.\s*$/i
const SENTENCE_RUN = /[^.!?…]+(?:[.!?…]+["'”’)\]]*)?\s*/g

/** Cuts a selection into its sentences; the full stop of "Mr." and its like ends none. */
export function splitSentences(selection: string): string[] {
  const text = collapseSpaces(selection)
  const sentences: string[] = []
  for (const piece of cutAtSentenceEnds(text).map((part) => part.trim())) {
    if (!piece) continue
    const continuesLast = SENTENCE_ABBREVIATION_RE.test(sentences.at(-1) ?? '')
    sentences.push(continuesLast ? `${sentences.pop()} ${piece}` : piece)
  }
  return sentences
}

function cutAtSentenceEnds(text: string): string[] {
  try {
    const segments = new Intl.Segmenter('en', { granularity: 'sentence' }).segment(text)
    return Array.from(segments, ({ segment }) => segment)
  } catch {
    // Older browsers have no segmenter.
    return text.match(SENTENCE_RUN) ?? [text]
  }
}
