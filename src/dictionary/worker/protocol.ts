/** An example of a sense; any part of it may be missing. */
export interface ExampleItem {
  pos?: string
  /** The English definition of the sense. */
  d?: string
  en?: string
  zh?: string
}

/** An entry of the built-in dictionary; fields without text are absent. */
export interface DictEntry {
  /** Phonetic transcription. */
  p?: string
  /** Chinese glosses, one a line. */
  t?: string
  /** Further definitions, for entries without a gloss. */
  d?: string
  pos?: string
  /** Examples as a list, or as text with " | " between them. */
  x?: ExampleItem[] | string
}

export interface DictHeadwordEntry {
  headword: string
  entry: DictEntry
}

export interface FoundEntries {
  /** The usual spelling that led to them, such as "hopped" for "hopp'd"; else it is the word itself. */
  form?: string
  /** In the order in which the forms were tried: the word itself, then its lemmas. */
  allEntries: DictHeadwordEntry[]
}

export interface LookupAnswer extends FoundEntries {
  /** The first entry that says more than which form of another word it is. */
  entry: DictEntry | null
  pronByHeadword: Record<string, string>
  /** Nothing was looked up, so the empty answer says nothing about the word. */
  failed?: true
}

export interface WordSuggestion {
  word: string
  pos?: string
  /** The entry's first gloss line, shortened. */
  gloss?: string
}

/** A headword that a Chinese search has found, before ranking. */
export interface ZhCandidate {
  word: string
  pos?: string
  t: string
  /** The team's list of everyday terms names the word for the very term. */
  isListed?: boolean
}

export interface PhraseEntry {
  /** The phrase as shown. */
  w: string
  /** The words to match, where they differ from `w`. */
  k?: string
  /** "A" marks the phrases that are offered while reading. */
  tier: string
  /** Lower is better. */
  r: number
  /** The Chinese meaning. */
  t: string
  /** "phrasal", "collocation", "compound", "noun-chunk" or another kind. */
  ty: string
  /** An exclamation: "I saw" and "better days" are no forms of "I see" and "good day". */
  isFixed?: boolean
}

export interface PhraseMatch {
  entry: PhraseEntry
  /** Token positions in the searched text; `end` is one past the last. */
  start: number
  end: number
  /** The phrase as it stands in the text. */
  surface: string
  /** Whether an object pronoun was skipped, as in "picked it up". */
  droppedPronoun: boolean
}

export interface PhraseQuery {
  selection: string
  sentence?: string
  /**
   * "word" finds the phrases around the selection in its sentence, "sentence" those inside the
   * selection; any other mode finds the one phrase that covers the selection.
   */
  mode?: string
  limit?: number
}

/** For each kind of request: its fields and those of its reply. */
interface Exchanges {
  lookup: [{ word: string }, LookupAnswer]
  batchLemma: [{ tokens: string[] }, { lemmas: (string | null)[] }]
  lemmatizeSection: [{ text: string }, { lemmas: string[] }]
  suggest: [{ prefix: string }, { items: WordSuggestion[] }]
  suggestFuzzy: [{ term: string }, { items: WordSuggestion[] }]
  suggestZh: [{ term: string }, { items: ZhCandidate[] }]
  lookupPhrase: [PhraseQuery, { items: PhraseMatch[] }]
}

export type RequestType = keyof Exchanges
export type FieldsOf<Type extends RequestType> = Exchanges[Type][0]
export type AnswerTo<Type extends RequestType> = Exchanges[Type][1]

export const REPLY_TYPES = {
  lookup: 'lookupResult',
  batchLemma: 'batchLemmaResult',
  lemmatizeSection: 'lemmasResult',
  suggest: 'suggestResult',
  suggestFuzzy: 'suggestResult',
  suggestZh: 'suggestZhResult',
  lookupPhrase: 'phraseResult',
} as const satisfies Record<RequestType, string>

export type DictRequest =
  | { type: 'init' }
  | { [Type in RequestType]: { type: Type; id: number } & FieldsOf<Type> }[RequestType]

export type DictReply =
  | { type: 'ready'; aiLoaded: true }
  | { type: 'error'; message: string }
  | ({ type: (typeof REPLY_TYPES)[RequestType]; id: number } & AnswerTo<RequestType>)

/** The reply to a request that fails: no caller ever sees an error. */
export function emptyAnswer<Type extends RequestType>(type: Type): AnswerTo<Type> {
  const answers: { [Each in RequestType]: AnswerTo<Each> } = {
    lookup: { entry: null, allEntries: [], pronByHeadword: {}, failed: true },
    batchLemma: { lemmas: [] },
    lemmatizeSection: { lemmas: [] },
    suggest: { items: [] },
    suggestFuzzy: { items: [] },
    suggestZh: { items: [] },
    lookupPhrase: { items: [] },
  }
  return answers[type]
}
