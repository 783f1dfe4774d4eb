/*
 * Turns each request into one reply: `init` tells whether the dictionary opened, and the other
 * known types get their fields from the lookup, phrase and suggestion functions. They share one
 * dictionary held in the closure, which `whenOpen` fills and `replaceOnce` exchanges. A question
 * that throws is asked again after the replacement, and one that still has no fields goes out as
 * the empty answer of its type, so that the asker gets a reply after a failure too.
 */
import { headwordLemmas, lookupEntries, sectionLemmas } from './lookup'
import type { PhraseIndex } from './phraseIndex'
import { findPhrases } from './phraseMatching'
import {
  type AnswerTo,
  type DictReply,
  type DictRequest,
  emptyAnswer,
  REPLY_TYPES,
  type RequestType,
} from './protocol'
import type { DictionaryQueries } from './queries'
import { fuzzySuggestions, prefixSuggestions, zhPrefixCandidates } from './suggestions'

interface Sources {
  /** Resolves with null when no backend can be opened. */
  initDictionaryBackend: () => Promise<DictionaryQueries | null>
  replaceDamagedDictionary: () => Promise<DictionaryQueries>
  loadPhraseIndex: () => Promise<PhraseIndex>
}

type Question = Exclude<DictRequest, { type: 'init' }>

/** The worker's behaviour without its message port. A request of an unknown type gets no reply. */
export function createRequestHandler(sources: Sources) {
  const { initDictionaryBackend, replaceDamagedDictionary, loadPhraseIndex } = sources
  let dictionary: DictionaryQueries | null = null
  // Kept as a promise, so that requests that come while the dictionary opens share one attempt.
  let opening: Promise<void> | undefined
  // Stays set after a success, so a later error brings only a second try with the dictionary at
  // hand, not another replacement.
  let replacing: Promise<void> | undefined
  let hasFailed = false
  let phrases: Promise<PhraseIndex | null> | undefined

  async function whenOpen(): Promise<DictionaryQueries | null> {
    opening ??= initDictionaryBackend().then((opened) => {
      dictionary = opened
      hasFailed = !opened
    })
    await opening
    return dictionary
  }

  async function init(): Promise<DictReply> {
    // Only `init` tries again, so that a missing dictionary isn't downloaded for every keystroke.
    if (hasFailed) opening = undefined
    hasFailed = false
    if (await whenOpen()) return { type: 'ready', aiLoaded: true }
    return { type: 'error', message: 'Dictionary load failed' }
  }

  async function answer(request: Question): Promise<AnswerTo<RequestType> | null> {
    // A lookup neither opens the dictionary nor waits for it: before that it gets null, and so the
    // empty answer.
    if (request.type === 'lookup') return dictionary && lookupEntries(dictionary, request.word)
    if (request.type === 'lookupPhrase') {
      // A failed load ends in null rather than in an error; otherwise missing phrases would set
      // off a replacement of the dictionary. Clearing the variable lets the next phrase request
      // load them again.
      phrases ??= loadPhraseIndex().catch((error) => {
        console.error('[dict.worker] phrases load failed:', error)
        phrases = undefined
        return null
      })
      const index = await phrases
      return index && { items: findPhrases(index, request) }
    }
    const queries = await whenOpen()
    switch (request.type) {
      case 'batchLemma':
        // Three tokens get three nulls when there is no dictionary. The general empty answer is
        // made from the type alone and could not match their number.
        return {
          lemmas: queries
            ? headwordLemmas(queries, request.tokens)
            : request.tokens.map(() => null),
        }
      case 'lemmatizeSection':
        return queries && { lemmas: sectionLemmas(queries, request.text) }
      case 'suggest':
        return queries && { items: prefixSuggestions(queries, request.prefix) }
      case 'suggestFuzzy':
        return queries && { items: fuzzySuggestions(queries, request.term) }
      case 'suggestZh':
        return queries && { items: zhPrefixCandidates(queries, request.term) }
    }
  }

  /**
   * The stored file can be damaged, and a private window can lose it while the dictionary is open. A
   * failed download is tried again by the next request that needs it.
   */
  async function replaceOnce(): Promise<boolean> {
    replacing ??= replaceDamagedDictionary().then((opened) => {
      dictionary = opened
    })
    try {
      await replacing
      return true
    } catch (error) {
      console.warn('[dict.worker] the dictionary could not be replaced:', error)
      replacing = undefined
      return false
    }
  }

  return async (request: DictRequest): Promise<DictReply | undefined> => {
    if (request.type === 'init') {
      return init().catch((error): DictReply => ({ type: 'error', message: String(error) }))
    }
    const { type, id } = request
    // Own keys only, so that an inherited name such as "toString" counts as unknown.
    if (!Object.hasOwn(REPLY_TYPES, type)) return undefined
    const logError = (error: unknown) => {
      console.error(`[dict.worker] ${type} error:`, error)
      return null
    }
    // Only an error leads to a replacement; null is a normal result here. The second attempt is
    // the last: if it throws as well, the error is logged and the fields stay null.
    const fields = await answer(request).catch(async (error) => {
      logError(error)
      return (await replaceOnce()) ? answer(request).catch(logError) : null
    })
    return { type: REPLY_TYPES[type], id, ...(fields ?? emptyAnswer(type)) }
  }
}
