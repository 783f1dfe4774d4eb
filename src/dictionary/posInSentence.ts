import { canBeAdjective, canBeNoun, isVerb, verbLemma } from './lemmaCandidates'

/** Parts of speech to try in turn; of those in one group, the one that the word mostly is counts. */
export type ExpectedPos = readonly (readonly string[])[]

type WordsBefore = [last: string, secondLast: string, thirdLast: string]

const ANY: ExpectedPos = []
const VERB: ExpectedPos = [['v.', 'vt.', 'vi.']]
/** Told apart from other verbs, as "to ground" has nothing to do with grinding. */
export const INFINITIVE: ExpectedPos = [...VERB]
/** "The French", who are no language. */
export const PEOPLE: ExpectedPos = [['n.']]
const NO_NOUN: ExpectedPos = [['v.', 'vt.', 'vi.', 'adj.']]
const NO_VERB: ExpectedPos = [['n.', 'adj.']]
const NOUN: ExpectedPos = [['n.'], ['adj.']]
const PREPOSITION: ExpectedPos = [['prep.']]
const ADVERB: ExpectedPos = [['adv.']]
const ADJECTIVE: ExpectedPos = [['adj.']]
const ADJECTIVE_OR_NOUN: ExpectedPos = [['adj.'], ['n.']]

const LANGUAGE_VERB = /^(?:know|learn|speak|study|teach|understand)$/
const NATIONALITY = /^(?:Dutch|French|Greek|Polish|Swiss|Welsh)$/
/** "Scan" at the start of a sentence has it too. */
const NATIONAL_ENDING = /^\p{Lu}\p{Ll}+(?:an|ese|ish)$/u

const SUBJECTS = wordSet('he i she they thou we who')
const BEFORE_VERBS = wordSet(
  `can can't cannot could couldn't did didn't do does doesn't don't let's may might must never shall
  shan't should shouldn't to will won't would wouldn't`,
)
const DETERMINERS = wordSet('a an every his its my no our the their whose your')
/** "The captain's", but not "it's". */
const GENITIVE = /^(?!(?:he|here|how|it|let|she|that|there|what|where|who|.*thing)')\p{L}+'s$/u
const VERBS_WITH_INFINITIVE = wordSet(
  `feel felt hear heard help helped let lets letting made make makes making saw see seen watch
  watched`,
)
const PLURAL = /(?:[^s]s|children|folk|men|people)$/
const PREPOSITIONS = wordSet('at by for from in into of with without')
/** "That you love", but "gave you leave"; "but her visit", but "saw her fall". */
const CLAUSE_STARTS = wordSet(
  `and as because before but how if since so than that though till unless until what whatever when
  where which while`,
)
const OBJECTS = wordSet('him me them us')
/** "It bit him", but "round him". */
const ALSO_PREPOSITIONS = wordSet(
  'concerning except excepting including like near past regarding round till',
)
const BEFORE_SINGULARS = wordSet('another any each this')
const BEFORE_PLURALS = wordSet('few many several some such these those three two various')
/** Never verbs or adverbs, unlike "only" and "long". */
const ADJECTIVES = wordSet(
  `bad big black bright broad cold dark deep divine dull faint fair fine fresh golden good great
  grey happy heavy huge large loud mere narrow new old own pale poor quick red same sharp short
  small soft strange strong sudden sweet swift ugly white wild wise young`,
)
const ADJECTIVE_ENDING = /.(?:ful|ical|ous)$/
/** "I greatly fear", "it will soon light", "they were utterly blank". */
const ADVERBS = /^(?:almost|also|always|even|ever|just|now|often|only|soon|still|then|.+ly)$/
const COPULAS = wordSet('am are be been being is was were became felt grew looked seemed')

const AFTER_NOUNS = wordSet(
  `a about across after again against all almost along already also always among an any are around
  as at away back be because been before behind below beside between beyond both by came can cannot
  could did do does down during even ever except for found from gave had has have he her here
  herself him himself his how i if in instead into is it its itself just knew like may me might must
  my myself never nor not now of off on once only our out over perhaps said sat saw says seems she
  shook should since soon still stood that the their them themselves then there these they this
  those though through till to together told took toward towards under unless until unto up upon us
  was we went were what when where whether which who whom whose why will with within without would
  yet you your yourself`,
)
/** "A secret and …" may go on in both ways, and so may "a little while". */
const AFTER_ANY =
  /^(?:and|best|better|but|less|more|most|or|quite|rather|so|than|too|very|well|while|.*ly)$/

const PARTICIPLE = /[aeiouy].*(?:[^e]ed|ing)$/
const NOUNS_IN_ING = wordSet(
  'beginning clearing cutting dancing drawing feeling hearing reading singing',
)
/** "To market", "to mind": these are as often things as deeds. */
const NOUNS_AFTER_TO = wordSet(
  `account anchor battle bed bottom bread breakfast class deck despair doom fire flesh foot head
  honour iron land man market mass mill mind mother mouth order people prey reason school shame
  shore sight slumber stone table trade view`,
)
/** "A gold mine". */
const MINED = wordSet('coal copper diamond gold iron land lead salt silver tin')
const AFTER_CLOSE = wordSet('behind beside by to together upon')
/** "I long thought", "was cut", and "the blinking lights", whose adjective would mean 该死的. */
const LEFT_ALONE = wordSet(
  `attending beat best better blinking burst bursting cast clinging cost cut filling half hit hurt
  last laughing long set shut split spread stumbling thrust turned`,
)

/**
 * What a word can be in its sentence, as far as its neighbours tell: anything where they don't, or where
 * it stands there twice in different ways.
 */
export function posInSentence(written: string, sentence: string): ExpectedPos {
  const word = plain(written)
  // Possessives are nouns anyway.
  if (!word || /'s?$/.test(word) || LEFT_ALONE.has(word)) return ANY
  const isNational = NATIONALITY.test(written) || (NATIONAL_ENDING.test(written) && !isVerb(word))
  const text = plain(sentence)
  const found = new Set<ExpectedPos>()
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + word.length)) {
    const before = text.slice(0, at)
    const after = text.slice(at + word.length)
    const isPartOfWord = /[\p{L}'-]$/u.test(before) || /^['-]?\p{L}/u.test(after)
    if (isPartOfWord) continue
    found.add(isNational ? posOfNationality(before, after) : posBetween(before, word, after))
  }
  if (found.has(VERB)) found.delete(INFINITIVE)
  // "A swallow, and" may go on with a noun, "the swallow flew" doesn't.
  if (found.has(NOUN)) found.delete(NO_VERB)
  const [only = ANY] = found
  return found.size === 1 ? only : ANY
}

function posBetween(before: string, word: string, after: string): ExpectedPos {
  const words = wordsBefore(before)
  const [last, secondLast] = words
  const isParticiple = PARTICIPLE.test(word)
  const isPlural = /[^s]s$/.test(word)
  if (word === 'mine') {
    // "The old mine", but "a friend of mine", "is the book mine?"
    const isAfterAdjective = DETERMINERS.has(secondLast) && canBeAdjective(last)
    return isDeterminer(words, word) || isAfterAdjective || MINED.has(last) ? NOUN : ANY
  }

  // "He pleased them", but "was he pleased?"
  if (isSubject(words, isPlural)) {
    return word.endsWith('ing') || COPULAS.has(secondLast) ? ANY : VERB
  }
  const isBeforeVerb =
    BEFORE_VERBS.has(last) ||
    last.endsWith("'ll") ||
    (last === 'not' && BEFORE_VERBS.has(secondLast))
  if (isBeforeVerb) {
    const isOther = isParticiple || isPlural || (last === 'to' && NOUNS_AFTER_TO.has(word))
    if (isOther) return ANY
    // "Never mind", but "never complete".
    return last === 'never' ? NO_NOUN : INFINITIVE
  }
  if (isDeterminer(words, word)) return posAfterDeterminer(word, after)
  // "The very top".
  if (/^(?:too|very)$/.test(last)) return secondLast === 'the' ? ANY : ADJECTIVE
  if (/^(?:quite|rather|so)$/.test(last)) return COPULAS.has(secondLast) ? ADJECTIVE : ANY
  const next = nextWord(after)
  if (word === 'close' && AFTER_CLOSE.has(next) && !COPULAS.has(last)) {
    // "She sits close to the fire", but "the doors close behind you".
    return PLURAL.test(last) && !SUBJECTS.has(secondLast) ? ANY : ADVERB
  }
  const isPreposition = ALSO_PREPOSITIONS.has(word)
  // "Round him", "round the corner", but "considering the matter".
  const isBeforeNoun = OBJECTS.has(next) || (!isParticiple && DETERMINERS.has(next))
  if (isPreposition && isBeforeNoun) return PREPOSITION
  if (word.endsWith('ing') && !isPreposition && hasObject(words, after)) return VERB
  // "It had unfitted him", but "they had mixed feelings".
  const isPerfect = /^(?:had|has|have|having)$/.test(last) && word.endsWith('ed')
  if (isParticiple) return isPerfect && !isNounNext(after) ? VERB : ANY

  // "It bit him", "drop and secure his oar", "light the lamp".
  const isBeforeObject =
    /^(?:|and|or|then)$/.test(last) && (next === 'her' || DETERMINERS.has(next))
  if ((isBeforeObject && !isPreposition) || OBJECTS.has(next)) return VERB
  if (PREPOSITIONS.has(last) || (isPlural && BEFORE_PLURALS.has(last))) return NO_VERB
  if (isAdjective(last)) return isLastNoun(word, after) ? NOUN : NO_VERB
  return verbLemma(word) === word ? posOfVerbLike(words, after) : ANY
}

/** "He speaks French", "the French won", but "a French ship", "she is French". */
function posOfNationality(before: string, after: string): ExpectedPos {
  const [last] = wordsBefore(before)
  if (COPULAS.has(last) || isNounNext(after)) return ADJECTIVE
  // "Speaks French and German", "in French rather than English".
  if (/^in(?:to)?$/.test(last) || LANGUAGE_VERB.test(verbLemma(last))) return NOUN
  if (AFTER_ANY.test(nextWord(after))) return ANY
  return DETERMINERS.has(last) || BEFORE_PLURALS.has(last) ? PEOPLE : NOUN
}

/** What a word can be that may also be a verb in its base form. */
function posOfVerbLike([last, secondLast, thirdLast]: WordsBefore, after: string): ExpectedPos {
  // "This visit", but "let this pass".
  if (BEFORE_SINGULARS.has(last)) return isBeforeInfinitive(secondLast) ? ANY : NO_VERB
  // "A heavy blow", but "the winds blow", "no doubt".
  if (DETERMINERS.has(secondLast)) {
    // "Let the boy visit", but "see the papal visit".
    const isInfinitive = isBeforeInfinitive(thirdLast) && canBeNoun(last)
    const isOpen = secondLast === 'no' || PLURAL.test(last) || isInfinitive || isNounNext(after)
    return isOpen ? ANY : NO_VERB
  }
  // Not "there is light".
  return COPULAS.has(last) && secondLast !== 'there' && isNounOver(after) ? ADJECTIVE : ANY
}

/** "Haunting it", "by dwelling on them", but "how shocking it is", "the large building on the hill". */
function hasObject([last]: WordsBefore, after: string): boolean {
  const next = nextWord(after)
  if (/^(?:her|it|you)$/.test(next) || OBJECTS.has(next) || DETERMINERS.has(next)) {
    return !isAdjective(last) && !/^(?:first|how|one)$/.test(last)
  }
  return /^(?:on|upon)$/.test(next) && (PREPOSITIONS.has(last) || COPULAS.has(last))
}

/** The nearest one first, without an adverb that stands before a verb or an adjective. */
function wordsBefore(text: string): WordsBefore {
  const phrase = /(?:[\p{L}']+ ){0,4}$/u.exec(text)?.[0] ?? ''
  const [last = '', secondLast = '', thirdLast = '', fourthLast = ''] = phrase
    .trim()
    .split(' ')
    .reverse()
  const isAdverb =
    ADVERBS.test(last) && [SUBJECTS, BEFORE_VERBS, COPULAS].some((set) => set.has(secondLast))
  return isAdverb ? [secondLast, thirdLast, fourthLast] : [last, secondLast, thirdLast]
}

function isSubject([last, secondLast]: WordsBefore, isBeforePlural: boolean): boolean {
  if (last === 'you') {
    return CLAUSE_STARTS.has(secondLast) || /^(?:can|could|did|should|will|would)$/.test(secondLast)
  }
  // "It handles", but "in which times".
  const isSingular = isBeforePlural && /^(?:it|which)$/.test(last)
  return SUBJECTS.has(last) || (isSingular && !PREPOSITIONS.has(secondLast))
}

function isDeterminer([last, secondLast]: WordsBefore, word: string): boolean {
  if (last === 'her') {
    // "Her left hand", but "saw her fall".
    const isInfinitive = isVerb(word) || verbLemma(word) === word
    return !isInfinitive || PREPOSITIONS.has(secondLast) || CLAUSE_STARTS.has(secondLast)
  }
  return DETERMINERS.has(last) || GENITIVE.test(last)
}

function isAdjective(word: string): boolean {
  return ADJECTIVES.has(word) || ADJECTIVE_ENDING.test(word)
}

/** "Did the old man look?", "let the old man look". */
function isBeforeInfinitive(word: string): boolean {
  return BEFORE_VERBS.has(word) || VERBS_WITH_INFINITIVE.has(word)
}

function posAfterDeterminer(word: string, after: string): ExpectedPos {
  const isVerbal = PARTICIPLE.test(word) && !NOUNS_IN_ING.has(word)
  if (isLastNoun(word, after)) return isVerbal ? ANY : NOUN
  if (isVerbal) return isNounNext(after) ? ADJECTIVE : ANY
  return isNounNext(after) ? ADJECTIVE_OR_NOUN : NO_VERB
}

/** "The general continued", but "a sweet tempered man": of an adjective, that tells too little. */
function isLastNoun(word: string, after: string): boolean {
  return isNounOver(after) || (!isAdjective(word) && isPredicate(after))
}

function isNounNext(after: string): boolean {
  const next = nextWord(after)
  if (!next || isNounOver(after) || isPredicate(after) || AFTER_ANY.test(next)) return false
  // "The present days", but "the light shone".
  return next.endsWith('s') || verbLemma(next) === next
}

/** Whether no noun can follow here. */
function isNounOver(after: string): boolean {
  const next = nextWord(after)
  return next ? AFTER_NOUNS.has(next) : !/^\P{L}?[,—-]/u.test(after)
}

/** "The subject differs", "the general continued his walk", but "the general continued neglect". */
function isPredicate(text: string): boolean {
  const word = nextWord(text)
  const after = text.slice(word.length + 1)
  if (word.endsWith("n't")) return true
  if (!word || canBeNoun(word)) return false
  if (verbLemma(word) === word) return isVerb(word) && !canBeAdjective(word)
  return word.endsWith('s') || (!word.endsWith('ing') && !isNounNext(after))
}

function nextWord(after: string): string {
  return /^ ([\p{L}'-]+)/u.exec(after)?.[1] ?? ''
}

function plain(text: string): string {
  return text.toLowerCase().replaceAll('’', "'")
}

function wordSet(words: string): ReadonlySet<string> {
  return new Set(words.split(/\s+/))
}
