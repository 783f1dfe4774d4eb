/*
 * Decides whether a few selected words form a phrase. The text is tagged with parts of speech by
 * wink-nlp, stripped of punctuation at both ends, and its tags are joined into one string that is
 * tested against the patterns. The tagger is loaded once and shared by later calls; failures of
 * loading or tagging are logged and end as null.
 */
import type { WinkMethods } from 'wink-nlp'

export interface DetectedPhrase {
  text: string
  kind: 'verb-particle' | 'collocation' | 'noun-chunk'
}

export const PHRASE_MAX_TOKENS = 8

/**
 * Trimmed at the ends only. Inside the text such a tag stays and keeps every pattern from
 * matching.
 */
const PUNCTUATION = new Set(['PUNCT', 'SYM', 'X'])

const VERB = '(VERB |AUX )'
const DETERMINER = '(DET |PRON |NUM )?'
const DESCRIBED_NOUNS = '(ADJ |NUM )*(NOUN |PROPN )+'

/** Tried in this order against the part-of-speech tags, each followed by a blank. */
const PATTERNS: [DetectedPhrase['kind'], RegExp][] = [
  ['verb-particle', new RegExp(`^${VERB}(PRON )?(ADP |PART )$`)],
  ['collocation', new RegExp(`^${VERB}${DETERMINER}(ADV )*${DESCRIBED_NOUNS}$`)],
  ['noun-chunk', new RegExp(`^(ADV )*${DETERMINER}${DESCRIBED_NOUNS}$`)],
]

let model: Promise<WinkMethods | null> | undefined

/** Recognises a phrase by its grammar alone. Never fails. */
export async function detectPhrase(selection: string): Promise<DetectedPhrase | null> {
  const text = selection.trim()
  // A single word returns null without loading the model.
  const tagger = /\s/.test(text) ? await loadPhraseChunkerModel() : null
  if (!tagger) return null
  const tokens = taggedTokens(tagger, text)
  while (tokens[0] && PUNCTUATION.has(tokens[0].tag)) tokens.shift()
  // The check of `tokens[0]` ends the loop when nothing but punctuation was selected.
  while (tokens[0] && PUNCTUATION.has(tokens.at(-1)!.tag)) tokens.pop()
  if (tokens.length < 2 || tokens.length > PHRASE_MAX_TOKENS) return null
  // "make a decision" gives "VERB DET NOUN ", which is a collocation.
  const tags = tokens.map(({ tag }) => `${tag} `).join('')
  const kind = PATTERNS.find(([, pattern]) => pattern.test(tags))?.[0]
  return kind ? { kind, text: tokens.map(({ word }) => word).join(' ') } : null
}

function taggedTokens(tagger: WinkMethods, text: string): { word: string; tag: string }[] {
  try {
    const tokens = tagger.readDoc(text).tokens()
    const tags = tokens.out(tagger.its.pos)
    return tokens.out().map((word, index) => ({ word, tag: String(tags[index]) }))
  } catch (error) {
    console.warn('[phraseChunker] POS failed:', error)
    // Fewer than two tokens make `detectPhrase` return null.
    return []
  }
}

/** The tagger and its model are large, so they come only when needed. */
function loadPhraseChunkerModel(): Promise<WinkMethods | null> {
  model ??= Promise.all([import('wink-nlp'), import('wink-eng-lite-web-model')])
    .then(([nlp, english]) => nlp.default(english.default, ['pos']))
    .catch((error) => {
      console.warn('[phraseChunker] Failed to load the tagger:', error)
      // Forgetting the failed promise lets the next selection try the import again.
      model = undefined
      return null
    })
  return model
}
