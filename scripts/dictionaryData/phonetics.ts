import { dictionary } from 'cmu-pronouncing-dictionary'
import { PHONEMES } from './lists.ts'

/** Words with their American phonemes; a vowel carries its stress as a digit. */
export const CMU_WORDS = new Map(Object.entries(dictionary))

/** From the source's old and mixed notation to today's IPA. The order matters. */
const MODERN_SIGNS = [
  [/[əә@]/g, 'ə'],
  [/[єε]/g, 'ɛ'],
  [/[ˊ´ʹ’']/g, 'ˈ'],
  [/,/g, 'ˌ'],
  [/:/g, 'ː'],
  [/[g^]/g, 'ɡ'],
  [/ɵ/g, 'θ'],
  [/ou|əu|əʊ|oʊ/g, 'əʊ'],
  [/ei/g, 'eɪ'],
  [/ai/g, 'aɪ'],
  [/[ɔɒ]i/g, 'ɔɪ'],
  [/au/g, 'aʊ'],
  [/iə/g, 'ɪə'],
  [/uə/g, 'ʊə'],
  [/[ɛe]ə/g, 'eə'],
  [/əː/g, 'ɜː'],
  [/ɒː/g, 'ɔː'],
  [/ɔ(?![ːɪ])/g, 'ɒ'],
  [/i(?!ː|$)/g, 'ɪ'],
  [/u(?!ː)/g, 'ʊ'],
  [/ɛ/g, 'e'],
] as const

const VOWELS = /[eaɔ]ɪ|[aəɪʊ]ʊ|[ɪʊe]ə|[aæɑɒɔəɜɪʊʌeiuɚɝ]ː?/g
const SYLLABIC_CONSONANT = /[^aæɑɒɔəɜɪʊʌeiuːˈˌ][lnm](?=$|[^aæɑɒɔəɜɪʊʌeiujz])/
/** The consonants that can begin a syllable. */
const ONSET = /(?:s?[ptk][rlwj]?|[bdɡfθ][rlwj]?|s[mnlwf]?|ʃr?|tʃ|dʒ|[mnhvð]j?|[lrwjzʒ])$/
const UNSTRESSED_VOWELS: Record<string, string> = { ʌ: 'ə', ɜːr: 'ər', iː: 'i' }
const STRESS_MARKS: Record<string, string> = { 0: '', 1: 'ˈ', 2: 'ˌ' }

/** The source's transcription, or the American one where that is missing or misprinted. */
export function choosePhonetic(word: string, written: string): string {
  const ipa = cleanIpa(written)
  const phonemes = CMU_WORDS.get(word)
  if (!phonemes) return ipa
  // "ɪə" and "ʊə" are one syllable or two, so their count proves nothing.
  const isSound = /[ɪʊ]ə/.test(ipa) || countSyllables(ipa) === phonemes.match(/\d/g)?.length
  return isSound ? ipa : phonemesToIpa(phonemes)
}

/** The stress mark goes before the longest possible onset. */
export function phonemesToIpa(phonemes: string): string {
  let ipa = ''
  let consonants = ''
  for (const phoneme of phonemes.split(' ')) {
    const stress = /\d/.exec(phoneme)?.[0]
    const sign = PHONEMES.get(phoneme.replace(/\d/, ''))
    // Some lines end in a comment.
    if (!sign) break
    if (!stress) {
      consonants += sign
      continue
    }
    const vowel = stress === '0' ? (UNSTRESSED_VOWELS[sign] ?? sign) : sign
    const onset = ipa ? consonants.length - (ONSET.exec(consonants)?.[0].length ?? 0) : 0
    ipa += consonants.slice(0, onset) + STRESS_MARKS[stress] + consonants.slice(onset) + vowel
    consonants = ''
  }
  ipa = (ipa + consonants).replace(/ˌ(?=[^ˈ]{1,3}ˈ)/g, '')
  return phonemes.match(/\d/g)?.length === 1 ? withoutStress(ipa) : ipa
}

/** The first variant in modern signs; empty when it is garbled. */
function cleanIpa(written: string): string {
  const [firstVariant = ''] = written
    // A dot before the main stress marks secondary stress; any other separates variants.
    .replace(/^([^'.]*)\.(?=[^.]*')/, '$1,')
    .replace(/^[\s/[\]]+|[\s/[\]]+$/g, '')
    .split(/[;；.]|,\s| {2}|\s-|\//)
  let ipa = firstVariant.replace(/[\\()（）.\s-]/g, '')
  for (const [old, modern] of MODERN_SIGNS) ipa = ipa.replace(old, modern)
  if (countSyllables(ipa) === 1) ipa = withoutStress(ipa)
  return /^[ˈˌa-zæðŋɑɒɔəɜɡɪʃʊʌʒθːɚɝ]+$/.test(ipa) && countSyllables(ipa) > 0 ? ipa : ''
}

function countSyllables(ipa: string): number {
  return (ipa.match(VOWELS)?.length ?? 0) + Number(SYLLABIC_CONSONANT.test(ipa))
}

function withoutStress(ipa: string): string {
  return ipa.replace(/[ˈˌ]/g, '')
}
