/*
 * Tests how a transcriber turns uneven source phonetics into one style of British IPA. A single
 * transcriber, made from small tables of source spellings, inflections and corrections, serves all
 * tests. It remembers which corrections have had an effect, so the last test depends on the rows
 * before it.
 */
import { expect, test } from 'vitest'
import type { Ecdict } from '../ecdict'
import { createTranscriber } from '../phonetics'

/**
 * The spellings keep the faults that the rows below are about, such as a stress mark behind its
 * consonant in "thankful". Words like "workplace" and "gently" are absent on purpose, so that
 * their sound has to come from elsewhere.
 */
const SOURCE = {
  go: 'gou',
  home: "'hәjm",
  letter: "'letә(r)",
  bath: 'bæθ. bɑ:θ',
  object: "'ɒbdʒikt",
  vote: 'vәut',
  gentle: "'dʒentl",
  total: "'tәutl",
  ecosystem: "'i:kәu",
  poet: "'pәjit",
  internal: "in'tә:nәl",
  internally: "in'tәnәli",
  email: "'i:meil",
  emails: "'i:meil",
  wildflower: "'waildflajә",
  strict: 'strikt',
  strictness: "'stiktnis",
  thankful: "θ'æŋkful",
  chow: 'tʃau',
  rook: 'rʌk',
  prescriber: "prɪsk'raɪbə",
  known: 'nәun',
  up: 'ʌp',
  'home-known': "'həʊmn'əʊn",
  'vote-up': "'vəʊt'ʌp",
  'sixty-home': "'s:kstɪhəʊm",
  sixty: "'siksti",
}
/**
 * None of these forms has a transcription above, so each must be derived from its lemma: "voted"
 * from "vote" gives ˈvəʊtɪd.
 */
const FORMS = { voted: 'vote', objected: 'object', letters: 'letter' }

const ecdict = new Map(
  Object.entries(SOURCE).map(([word, phonetic]) => [word, { rows: [{ word, phonetic }] }]),
) as unknown as Ecdict
const inflections = new Map(
  Object.entries(FORMS).map(([form, lemma]) => [form, { lemma, kinds: 'pds', isRegular: true }]),
)
/**
 * Only "rook" needs its correction, since its source has another vowel. "chow" comes out as tʃaʊ
 * without one, and "roook" is never asked for.
 */
const corrections = new Map([
  ['chow', 'tʃaʊ'],
  ['rook', 'rʊk'],
  ['roook', 'rʊk'],
])
const { transcribe, refuseUnusedCorrections } = createTranscriber(ecdict, inflections, corrections)

// Each row has the word, its expected IPA and the reason for the case, which appears in the test's
// name. An unknown word gives an empty text, not an error.
test.each([
  ['go', 'ɡəʊ', 'an American vowel in the source'],
  ['home', 'həʊm', 'a misprint'],
  ['letter', 'ˈletə', 'an r that only Americans speak'],
  ['bath', 'bɑːθ', 'the American variant first'],
  ['voted', 'ˈvəʊtɪd', 'a form without a transcription'],
  ['letters', 'ˈletəz', 'a plural'],
  ['objected', 'əbˈdʒektɪd', 'a verb form that is not stressed like the noun'],
  ['gently', 'ˈdʒentli', 'an adverb that loses a syllable'],
  ['totally', 'ˈtəʊtəli', 'an adverb that keeps it'],
  ['ecosystem', 'ˈiːkəʊsɪstəm', 'a transcription that is cut off'],
  ['workplace', 'ˈwɜːkpleɪs', 'a word that only the American dictionary has'],
  ['bath home', 'bɑːθ həʊm', 'a phrase'],
  ['poet', 'ˈpəʊɪt', 'a u that is misprinted'],
  ['internally', 'ɪnˈtɜːnəli', 'a ə that is stressed'],
  ['emails', 'ˈiːmeɪlz', 'a form with the transcription of its lemma'],
  ['strictness', 'ˈstrɪktnɪs', 'a consonant that the source leaves out'],
  ['thankful', 'ˈθæŋkfʊl', 'a stress that stands behind its consonant'],
  ['prescriber', 'prɪˈskraɪbə', 'one that stands between consonants'],
  ['home-known', 'ˌhəʊmˈnəʊn', 'one behind a hyphen'],
  ['vote-up', 'ˌvəʊtˈʌp', 'one before a vowel behind a hyphen'],
  ['sixty-home', 'ˌsɪkstiˈhəʊm', 'a number of two words'],
  ['rook', 'rʊk', 'a corrected one'],
  ['wildflower', 'ˈwaɪldflaʊə', 'another u'],
  ['fireworks', 'ˈfaɪəwɜːks', 'a sound that the British put before an r'],
  ['GPS', 'ˌdʒiːpiːˈes', 'an abbreviation'],
  ['qwzx', '', 'an unknown word'],
])('"%s" sounds like /%s/: %s', (word, ipa) => {
  expect(transcribe(word)).toBe(ipa)
})

test('corrections that change nothing are refused together', () => {
  transcribe('chow')
  // The pattern leaves room for exactly two lines after the heading, so "rook" must not be listed.
  // Its row in the table above has used that correction by then.
  expect(refuseUnusedCorrections).toThrow(/^phonetics\.txt:\n.*"chow" .*\n.*"roook"$/)
})
