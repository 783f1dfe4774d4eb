import { capitalize } from '../../utils/text/capitalize'
import { foldText } from '../../utils/text/foldText'
import { isInflectionOnly } from '../glossLines'
import { lemmaCandidates, verbLemma } from '../lemmaCandidates'
import { wordMeaning } from '../wordMeaning'
import { explainCompound } from './compounds'
import type { DictHeadwordEntry, FoundEntries, LookupAnswer } from './protocol'
import { type DictionaryQueries, NO_RANK } from './queries'
import { baseByEnding } from './unlistedForms'

const LETTERS = '[\\p{Script=Latin}\\p{M}]+'
/** An apostrophe or hyphen belongs to a word only between letters, and "30th" has none. */
const WORD = new RegExp(`(?<![\\p{L}\\p{N}])${LETTERS}(?:['-]${LETTERS})*`, 'gu')

const ABBREVIATION_PLURAL = /^(\p{Lu}{2,})s$/u

/** The list of contractions has "she'll", but not every "captain'll". */
const SHORTENED_VERB = /['’](?:ll|ve|re)$/i

/** Some print "N.A.T.O." and "Ph.D."; "Covid-19" is Covid. */
const SIGNS_OF_ABBREVIATIONS = /(?<=^\p{Lu}.*)(?:\.|-\d+$)/gu

const OLD_AND_SPOKEN_ENDINGS: [ending: RegExp, usual: string][] = [
  [/in$/, 'ing'],
  [/(?<=..)est$/, ''],
  [/dst$/, 'd'],
  [/'st$/, ''],
  [/'d$/, 'ed'],
  [/'d$/, 'd'],
]

/** A lower-case word, then the headwords that it may be a form of. */
export function wordForms(word: string): string[] {
  // "Whisperings" are found under "whispering", which may only name its verb.
  const gerund = word.endsWith('ings') ? word.slice(0, -1) : word
  return [...new Set([word, ...lemmaCandidates(word), ...lemmaCandidates(gerund)])]
}

export function lookupEntries(queries: DictionaryQueries, word: string): LookupAnswer {
  const key = spellingsOf(word)[0]!
  const meaningOf = (part: string) => wordMeaning(part, findEntries(queries, part))
  const found = findEntries(queries, word)
  const { form, allEntries } =
    found.allEntries.length > 0 ? found : { allEntries: explainCompound(key, meaningOf) }
  const primary = allEntries.find(({ entry }) => !isInflectionOnly(entry)) ?? allEntries[0]

  const pronByHeadword: Record<string, string> = {}
  const headwords = allEntries.map(({ headword }) => headword.toLowerCase())
  for (const spelling of new Set([key, ...headwords])) {
    try {
      const pronunciation = queries.pronunciationOf(spelling)
      if (pronunciation) pronByHeadword[spelling] = pronunciation
    } catch {
      // The entries are worth showing without it.
    }
  }
  return { entry: primary?.entry ?? null, form, allEntries, pronByHeadword }
}

export function findEntries(queries: DictionaryQueries, word: string): FoundEntries {
  const spellings = spellingsOf(word)
  for (const form of spellings) {
    const allEntries = entriesOfForms(queries, form, word)
    // Where only "regimental" is found, the text still has its plural.
    const plural = `${form}s`
    const written = spellings.includes(plural) ? plural : form
    if (allEntries.length > 0) return { form: written, allEntries }
  }
  for (const form of spellings) {
    const base = baseByEnding(queries, form)
    if (base) return { form, allEntries: entriesOfForms(queries, base, word) }
  }
  const shorter = word.replace(SHORTENED_VERB, '').replace(SIGNS_OF_ABBREVIATIONS, '')
  return shorter === word ? { allEntries: [] } : findEntries(queries, shorter)
}

/**
 * A word as it stands in lower case, then without what print adds to it: the ending of "mother's",
 * which no lemma candidate drops, the accents of "crêpe", the hyphens of "work-shop" and "good-night".
 */
function spellingsOf(word: string): string[] {
  const written = toLowerCase(word)
  const key = written.replace(/[‘’]/g, "'")
  // Letters are missing before this apostrophe: "’cause" is no "cause".
  if (written.startsWith('’')) return [key]
  // A tap leaves out the last point of "p.m.".
  if (key.includes('.')) return [key, `${key}.`]
  const bare = key.replace(/^'|'s?$/g, '')
  const plain = foldText(bare).replaceAll('æ', 'ae').replaceAll('œ', 'oe')
  const spellings = [key, bare, plain, plain.replaceAll('-', ''), plain.replaceAll('-', ' ')]
  return [
    ...new Set([
      // The lemma candidates of "résumés" and "kid gloves" leave out their singulars.
      ...spellings.flatMap((spelling) => [spelling, spelling.replace(/s$/, '')]),
      ...usualEndings(plain),
    ]),
  ]
}

/** "Going" for "goin'", "come" for "cometh", "knew" for "knewest", "did" for "didst". */
function usualEndings(word: string): string[] {
  const endings = OLD_AND_SPOKEN_ENDINGS.filter(([ending]) => ending.test(word))
  return [...oldVerb(word), ...endings.map(([ending, usual]) => word.replace(ending, usual))]
}

/** The stems of "goest", "sitteth" and "lovest" are those of "going", "sitting" and "loving". */
function oldVerb(word: string): string[] {
  const stem = /^(.+)e(?:st|th)$/.exec(word)?.[1]
  if (!stem) return []
  const participle = `${stem.replace(/i$/, 'y')}ing`
  const verb = verbLemma(participle)
  return verb === participle ? [] : [verb]
}

/** "TVs" becomes "tv": in small letters, "tvs" is the abbreviation of something else. */
function toLowerCase(word: string): string {
  return word.trim().replace(ABBREVIATION_PLURAL, '$1').toLowerCase()
}

/** For each token, itself when it is a headword, else its first lemma candidate that is one. */
export function headwordLemmas(queries: DictionaryQueries, tokens: string[]): (string | null)[] {
  const forms = tokens.map(toLowerCase)
  const candidatesByForm = new Map(
    Array.from(queries.missingHeadwords(forms), (form) => [
      form,
      spellingsOf(form).flatMap(wordForms),
    ]),
  )
  const missing = queries.missingHeadwords([...candidatesByForm.values()].flat())
  return forms.map((form) => {
    const candidates = candidatesByForm.get(form)
    return candidates ? (candidates.find((lemma) => !missing.has(lemma)) ?? null) : form
  })
}

/** The distinct headwords of a text, in the order of their first occurrence. */
export function sectionLemmas(queries: DictionaryQueries, text: string): string[] {
  const tokens = new Set(text.replaceAll('’', "'").match(WORD))
  const lemmas = headwordLemmas(
    queries,
    [...tokens].filter((token) => token.length > 1),
  )
  return [...new Set(lemmas.filter((lemma) => lemma !== null))]
}

function entriesOfForms(
  queries: DictionaryQueries,
  form: string,
  written: string,
): DictHeadwordEntry[] {
  const [, ...lemmas] = wordForms(form)
  // "Trembling" may only name the verb of "tremblingly".
  if (form.endsWith('ingly')) lemmas.push(verbLemma(form.slice(0, -2)))
  return [...ownEntries(queries, form, written), ...entriesUnder(queries, lemmas)]
}

/** "US" and "us", or "Polish" and "polish", are two words; the one that is written comes first. */
export function ownEntries(
  queries: DictionaryQueries,
  form: string,
  written = form,
): DictHeadwordEntry[] {
  const capitalized = capitalize(form)
  const inCapitals = form.toUpperCase()
  if (/^\p{Lu}{2}/u.test(written)) return entriesUnder(queries, [inCapitals, capitalized, form])
  // Whoever types "gps" means GPS, but "ups" have nothing to do with UPS, nor "tent poles" with Poles.
  const isPlural = form.endsWith('s') && isRankedWord(queries, form.slice(0, -1))
  if (/^\p{Lu}/u.test(written)) {
    return entriesUnder(queries, [capitalized, form, ...(isPlural ? [] : [inCapitals])])
  }
  return entriesUnder(queries, isPlural ? [form] : [form, capitalized, inCapitals])
}

/** Not a mere form such as "fed", which has no plural: "the feds" are the Feds. */
function isRankedWord(queries: DictionaryQueries, word: string): boolean {
  const entry = queries.entryOf(word)
  return queries.rankOf(word) < NO_RANK && !(entry && isInflectionOnly(entry))
}

function entriesUnder(queries: DictionaryQueries, keys: string[]): DictHeadwordEntry[] {
  return [...new Set(keys)].flatMap((key) => {
    const entry = queries.entryOf(key)
    return entry ? [{ headword: queries.spellingOf(key), entry }] : []
  })
}
