/*
 * Finds phrases for the lookup panel, asking the dictionary first and using grammar only as a
 * fallback. A changed text, sentence or `nonce` makes a new `find`, which `useLoaded` runs; until
 * it has a value the list is empty.
 */
import { useCallback } from 'react'
import { countWords, isMultiWord } from '../../ai/parse/selectionKind'
import { lookupPhrase } from '../../dictionary/dictionaryClient'
import { useLoaded } from '../../ui/useLoaded'
import type { PhraseItem } from '../panel/lookupRecords'
import { type DetectedPhrase, detectPhrase, PHRASE_MAX_TOKENS } from './phraseChunker'

interface PhraseOptions {
  selection: string
  sentence: string
  nonce: number
  enabled: boolean
}

/** The phrases around a single word, or those within a selection of several. */
export function useSelectionPhrases(options: PhraseOptions): PhraseItem[] {
  const { selection, sentence, nonce, enabled } = options
  // An empty text stands for "disabled" and yields no phrases without any lookup.
  const text = enabled ? selection.trim() : ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: each selection is looked up anew
  const find = useCallback(
    async () => (text ? findPhrases(text, sentence) : []),
    [text, sentence, nonce],
  )
  return useLoaded(find, 'selectionPhrases').value ?? []
}

async function findPhrases(selection: string, sentence: string): Promise<PhraseItem[]> {
  if (!isMultiWord(selection)) return lookupPhrase({ selection, sentence, mode: 'word', limit: 3 })
  const known = await lookupPhrase({ selection, sentence, mode: 'sentence', limit: 5 })
  // Longer selections skip the tagger, since `detectPhrase` would refuse more than this many
  // tokens anyway.
  if (known.length || countWords(selection) > PHRASE_MAX_TOKENS) return known
  const phrase = await detectPhrase(selection)
  return phrase ? [phraseLookupEntry(phrase)] : []
}

/**
 * Shapes a detected phrase like a dictionary hit with an empty `t`: "give up" becomes { w: 'give
 * up', t: '', ty: 'phrasal' }.
 */
function phraseLookupEntry({ text, kind }: DetectedPhrase): PhraseItem {
  return { entry: { w: text, t: '', ty: kind === 'verb-particle' ? 'phrasal' : kind } }
}
