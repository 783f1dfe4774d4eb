import { verbLemma } from './lemmaCandidates'

/** Parts of speech to try in turn; of those in one group, the one that the word mostly is counts. */
export type ExpectedPos = readonly (readonly string[])[]

const ANY: ExpectedPos = []
const VERB: ExpectedPos = [['v.', 'vt.', 'vi.']]
const NO_NOUN: ExpectedPos = [['v.', 'vt.', 'vi.', 'adj.']]
const NO_VERB: ExpectedPos = [['n.', 'adj.']]
const NOUN: ExpectedPos = [['n.'], ['adj.']]
const ADJECTIVE: ExpectedPos = [['adj.']]
const ADJECTIVE_OR_NOUN: ExpectedPos = [['adj.'], ['n.']]

const SUBJECTS = wordSet('he i she they we who')
const BEFORE_VERBS = wordSet(
  `can can't cannot could couldn't did didn't do does doesn't don't let's may might must never shall
  shan't should shouldn't to will won't would wouldn't`,
)
const DETERMINERS = wordSet('a an every his its my no our the their your')
/** "The captain's", but not "it's". */
const GENITIVE = /^(?!(?:he|here|how|it|let|she|that|there|what|where|who|.*thing)')\p{L}+'s$/u
/** "Did the old man look?", "let the old man look". */
const BEFORE_SUBJECTS = wordSet(
  'feel felt had have hear heard help helped made make makes making saw see seen watch watched',
)
const PLURAL = /(?:[^s]s|children|folk|men|people)$/
const PREPOSITIONS = wordSet('at by for from in into of with without')
const COPULAS = wordSet('am are be been being is was were became felt grew looked seemed')

const AFTER_NOUNS = wordSet(
  `a about after again against all almost already also always among an any are as at away back be
  because been before below between both by can cannot could did do does down even ever for from had
  has have he her here herself himself his how i if in into is it its itself just like may might
  must my myself never not now of off on only our out over perhaps seems she should soon still that
  the their them themselves then there these they this those though through till to under unless
  until unto up upon was we were what when where which who whom whose why will with within without
  would yet you your yourself`,
)
/** "A secret and …" may go on in both ways, and so may "a little while". */
const AFTER_ANY = /^(?:and|but|less|more|most|nor|or|quite|rather|so|than|too|very|while|.*ly)$/

const PARTICIPLE = /[aeiouy].*(?:[^e]ed|ing)$/
const NOUNS_IN_ING = wordSet(
  'beginning clearing cutting dancing drawing dwelling feeling hearing landing reading singing',
)
/** "To market", "to mind": these are as often things as deeds. */
const NOUNS_AFTER_TO = wordSet(
  `account anchor battle bed bottom bread breakfast class deck despair doom fire flesh foot head
  honour iron land man market mass mill mind mouth order people prey reason school shame shore sight
  slumber stone table trade view`,
)
/** "I long thought", "was cut", "a biting shark": their neighbours tell too little of these, or mislead. */
const LEFT_ALONE = wordSet(
  `attending beat beaten best better biting blasted blinking burst bursting cast charmed clinging cost cut
  filling glowing half hit hurt insulated last laughing long moving packed put set shut split spread
  stuffed stumbling thrust turned`,
)

/**
 * What a word can be in its sentence, as far as its neighbours tell: anything where they don't, or where
 * it stands there twice in different ways.
 */
export function posInSentence(written: string, sentence: string): ExpectedPos {
  const word = plain(written)
  // Possessives are nouns anyway.
  if (!word || /'s?$/.test(word) || LEFT_ALONE.has(word)) return ANY
  const text = plain(sentence)
  const found = new Set<ExpectedPos>()
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + word.length)) {
    const before = text.slice(0, at)
    const after = text.slice(at + word.length)
    const isPartOfWord = /[\p{L}'-]$/u.test(before) || /^['-]?\p{L}/u.test(after)
    if (!isPartOfWord) found.add(posBetween(before, word, after))
  }
  const [only = ANY] = found
  return found.size === 1 ? only : ANY
}

function posBetween(before: string, word: string, after: string): ExpectedPos {
  const phrase = /(?:[\p{L}']+ ){0,3}$/u.exec(before)?.[0] ?? ''
  const [last = '', secondLast = '', thirdLast = ''] = phrase.trim().split(' ').reverse()
  const isParticiple = PARTICIPLE.test(word)
  const isPlural = /[^s]s$/.test(word)

  // "It handles", but "in which times".
  const isAfterSubject =
    SUBJECTS.has(last) || (isPlural && /^(?:it|which)$/.test(last) && !PREPOSITIONS.has(secondLast))
  // "He pleased them", but "was he pleased?"
  if (isAfterSubject) return word.endsWith('ing') || COPULAS.has(secondLast) ? ANY : VERB

  const isBeforeVerb =
    BEFORE_VERBS.has(last) ||
    last.endsWith("'ll") ||
    (last === 'not' && BEFORE_VERBS.has(secondLast))
  if (isBeforeVerb) {
    const isOther = isParticiple || isPlural || (last === 'to' && NOUNS_AFTER_TO.has(word))
    if (isOther) return ANY
    // "Never mind", but "never complete".
    return last === 'never' ? NO_NOUN : VERB
  }

  if (DETERMINERS.has(last) || GENITIVE.test(last)) return posAfterDeterminer(word, after)
  // "The very top".
  if (/^(?:too|very)$/.test(last)) return secondLast === 'the' ? ANY : ADJECTIVE
  if (/^(?:quite|rather|so)$/.test(last)) return COPULAS.has(secondLast) ? ADJECTIVE : ANY
  if (isParticiple) return ANY
  if (PREPOSITIONS.has(last)) return NO_VERB
  // "A heavy blow", but "the winds blow", "no doubt", "let the boy look".
  if (DETERMINERS.has(secondLast) && verbLemma(word) === word) {
    const isVerb =
      secondLast === 'no' ||
      PLURAL.test(last) ||
      BEFORE_VERBS.has(thirdLast) ||
      BEFORE_SUBJECTS.has(thirdLast)
    return isVerb || isNounNext(after) ? ANY : NO_VERB
  }
  // Not "was made", nor "there is light".
  const isPredicate = COPULAS.has(last) && secondLast !== 'there' && verbLemma(word) === word
  return isPredicate && isNounOver(after) ? ADJECTIVE : ANY
}

function posAfterDeterminer(word: string, after: string): ExpectedPos {
  const isVerbal = PARTICIPLE.test(word) && !NOUNS_IN_ING.has(word)
  if (isNounOver(after)) return isVerbal ? ANY : NOUN
  if (isVerbal) return isNounNext(after) ? ADJECTIVE : ANY
  return isNounNext(after) ? ADJECTIVE_OR_NOUN : NO_VERB
}

function isNounNext(after: string): boolean {
  const next = nextWord(after)
  if (!next || AFTER_NOUNS.has(next) || AFTER_ANY.test(next)) return false
  // "The present days", but "the light shone".
  return next.endsWith('s') || verbLemma(next) === next
}

/** Whether no noun can follow here. */
function isNounOver(after: string): boolean {
  const next = nextWord(after)
  return next ? AFTER_NOUNS.has(next) : !/^\P{L}?[,—-]/u.test(after)
}

function nextWord(after: string): string {
  return /^ ([\p{L}']+)/u.exec(after)?.[1] ?? ''
}

function plain(text: string): string {
  return text.toLowerCase().replaceAll('’', "'")
}

function wordSet(words: string): ReadonlySet<string> {
  return new Set(words.split(/\s+/))
}
