import { dictionary } from 'cmu-pronouncing-dictionary'
import { toBritishIpa } from './americanPhonemes.ts'
import type { Ecdict } from './ecdict.ts'
import { AMERICAN_SPELLINGS } from './frequencyTable.ts'
import type { Inflection } from './inflections.ts'
import { ipaOfDerived } from './soundsOfForms.ts'

/** Words with their American phonemes; a vowel carries its stress as a digit. */
export const CMU_WORDS = new Map(Object.entries(dictionary))

const VOWEL = '[aæɑɒɔəɜɪʊʌeiu]'
/** From the source's old notation and its misprints to today's IPA. The order matters. */
const MODERN_SIGNS = [
  [/\(r\)/g, ''],
  [/[əә@ɚ]/g, 'ə'],
  [/\\+:|ɝ/g, 'ɜː'],
  [/[єεɛ]/g, 'e'],
  [/[ˊ´ʹ’']/g, 'ˈ'],
  [/,/g, 'ˌ'],
  [/:/g, 'ː'],
  [/[g^]/g, 'ɡ'],
  [/ɵ/g, 'θ'],
  [/c/g, 'k'],
  [/y$/g, 'i'],
  [/[\\()（）.\s-]/g, ''],
  [/jj/g, 'ju'],
  // A misprinted u: "poet" has one, and so have "fluorine" and "wildflower".
  [/aj(?=ə)/g, 'au'],
  [new RegExp(`əj(?=${VOWEL})`, 'g'), 'əu'],
  [/(?<=[ˈˌ][^aeiouæɑɒɔəɜɪʊʌːˈˌ]+)jə(?![uː])/g, 'uə'],
  [new RegExp(`j(?!${VOWEL})`, 'g'), 'u'],
  [/aː/g, 'ɑː'],
  [/ɑi/g, 'ai'],
  [/ɑ(?!ː)/g, 'ɒ'],
  [/ou|əu|oə|əʊ|oʊ/g, 'əʊ'],
  [/ei/g, 'eɪ'],
  [/ai/g, 'aɪ'],
  [/[ɔɒ]i/g, 'ɔɪ'],
  [/au/g, 'aʊ'],
  [/əː/g, 'ɜː'],
  [/ɒː/g, 'ɔː'],
  [/ɔ(?![ːɪ])/g, 'ɒ'],
  [/i(?!ː|$)/g, 'ɪ'],
  [/([^aeɔ])ɪ$/g, '$1i'],
  [/u(?!ː)/g, 'ʊ'],
  // The u of "cure", not the one of "accurate".
  [/([ˈˌ][^aeiouæɑɒɔəɜɪʊʌː]*[jʃ]ʊ)(?=r)/g, '$1ə'],
  [/hw/g, 'w'],
  [/^([ˈˌ]?)sj[uʊ]ː?/g, '$1suː'],
  [new RegExp(`r(?![ˈˌ]?${VOWEL})`, 'g'), ''],
  // "Truthiness" has the mark behind its t.
  [/^([^aæɑɒɔəɜɪʊʌeiuˈˌ]+)([ˈˌ])/, '$2$1'],
] as const

/** Transcriptions in these signs have the mark between sounds that belong together: prɪsk'raɪbə. */
const LATER_SIGNS = /^(?=.*').*(?:[ɪʊɜ]|ər)/
const SPLIT_ONSET =
  /(s?(?:[pbkɡf](?=[ˈˌ][lr])|[tdθ](?=[ˈˌ]r)|k(?=[ˈˌ]w)|[^aæɑɒɔəɜɪʊʌeiuː](?=[ˈˌ]j)|t(?=[ˈˌ]ʃ)|d(?=[ˈˌ]ʒ)))([ˈˌ])/g
const MARK_BEHIND_CONSONANT = new RegExp(`[^aæɑɒɔəɜɪʊʌeiuːˈˌ][ˈˌ]${VOWEL}`)
const COMPOUND_NUMBER = /^(?:twen|thir|for|fif|six|seven|eigh|nine)ty-/

/** The British lengthen the a of these, which the source gives as in America. */
const LONG_A_WORDS =
  /bastard|blast|branch|cast(?!i)|enhanc|example|flask|freelanc|gasp|graph(?!ic)|grant|grasp|grass|lasting|mask|m(?:o)?ustache|pass(?=$|e[ds]|er|ing|port|word)|past[ou]r|plaster|raft|rasp|rather|sample|shaft|slant|stance|tranc/

const LETTER_NAMES =
  'eɪ biː siː diː iː ef dʒiː eɪtʃ aɪ dʒeɪ keɪ el em en əʊ piː kjuː ɑː es tiː juː viː dʌbljuː eks waɪ zed'.split(
    ' ',
  )

const VOWELS = /[eaɔ]ɪ|[aə]ʊ|[ɪʊe]ə|[aæɑɒɔəɜɪʊʌeiu]ː?/g
const SYLLABIC_CONSONANT = /[^aæɑɒɔəɜɪʊʌeiuːˈˌl][lnm](?=$|[^aæɑɒɔəɜɪʊʌeiuj])/g

/**
 * `transcribe` tells a word's British IPA: the corrected one, the source's, which is British too, or one
 * made from related words or from the American dictionary.
 */
export function createTranscriber(
  ecdict: Ecdict,
  inflections: Map<string, Inflection>,
  corrections: Map<string, string>,
) {
  const unusedCorrections = new Set(corrections.keys())
  const needlessCorrections = new Set<string>()

  function writtenIpa(word: string): string {
    const { phonetic = '' } = ecdict.get(word)?.rows.find((row) => row.phonetic) ?? {}
    let ipa = cleanIpa(phonetic)
    if (LATER_SIGNS.test(phonetic) && !/[ -]/.test(word)) ipa = ipa.replace(SPLIT_ONSET, '$2$1')
    const syllables = CMU_WORDS.get(word)?.match(/\d/g)?.length
    // Some are cut off in the middle.
    if (syllables && syllables - countSyllables(ipa) > 1) return ''
    if (word.includes('-') && MARK_BEHIND_CONSONANT.test(ipa)) {
      const compound = compoundIpa(word)
      // "Best-known" has the mark before its n, but "beat-up" has it behind the t.
      if (!new RegExp(`ˈ${VOWEL}[^ˈ]*$`).test(compound)) return compound || ipa
    }
    const derived = ipa && ipaOfDerived(word, transcribe)
    const whole = derived && lacksSoundOf(derived, word, ipa) ? derived : ipa
    return LONG_A_WORDS.test(word) ? whole.replace(/æ(?=[sfnmðʃ])/, 'ɑː') : whole
  }

  /**
   * Whether a consonant of the word's base or ending is missing: the source has "strictness" as
   * /ˈstɪktnɪs/ and "emails" as /ˈiːmeɪl/.
   */
  function lacksSoundOf(derived: string, word: string, ipa: string): boolean {
    const sounds = consonantsOf(ipa)
    const expected = consonantsOf(derived)
    const american = consonantsOf(ipaFromAmerican(word))
    // The s of "chassis" is no ending, as the American dictionary shows.
    const isLacking = american ? american.length > sounds.length : !/[^s]s$/.test(word)
    return isLacking && sounds !== expected && new RegExp([...sounds].join('.*')).test(expected)
  }

  /** Of a word with hyphens; its first and its last part are stressed. */
  function compoundIpa(word: string): string {
    const parts = word.split('-')
    const sounds = parts.map((part, place) => {
      const ipa = transcribe(part)
      const isInside = place > 0 && place < parts.length - 1
      return ipa.includes('ˈ') || isInside ? ipa : ipa && `ˈ${ipa}`
    })
    return joinUnlessMissing(sounds, '')
  }

  function ipaFromAmerican(word: string): string {
    const phonemes = CMU_WORDS.get(word)
    return phonemes ? toBritishIpa(word, phonemes) : ''
  }

  /** For a regular form, whose own transcription is often its lemma's. */
  function formIpa(word: string): string {
    const { lemma = '', isRegular = false, kinds = '' } = inflections.get(word) ?? {}
    const ipa = isRegular ? ipaOfDerived(word, transcribe, lemma) : ''
    const american = ipaFromAmerican(word)
    // The lemma's transcription is the noun's: an ˈobject, but obˈjected.
    const isVerbStress = /[pdi]/.test(kinds) && ipa.startsWith('ˈ') && /^[^ˈ]+ˈ/.test(american)
    return isVerbStress ? american : ipa
  }

  function transcribe(word: string): string {
    unusedCorrections.delete(word)
    const corrected = corrections.get(word)
    const found = findIpa(word)
    if (corrected === found) needlessCorrections.add(word)
    return corrected ?? found
  }

  function findIpa(word: string): string {
    if (/^[A-Z]{2,}$/.test(word)) return spellOut(word)
    if (/[A-Z]/.test(word)) return transcribe(word.toLowerCase())
    if (word.includes(' ')) {
      return joinUnlessMissing(word.split(' ').map(transcribe), ' ') || writtenIpa(word)
    }
    const americanSpelling = AMERICAN_SPELLINGS.reduce(
      (text, [british, american]) => text.replace(british, american),
      word,
    )
    const ipa =
      (COMPOUND_NUMBER.test(word) && compoundIpa(word)) ||
      formIpa(word) ||
      writtenIpa(word) ||
      ipaOfDerived(word, writtenIpa) ||
      ipaFromAmerican(word) ||
      joinUnlessMissing(word.includes('-') ? word.split('-').map(transcribe) : [], '') ||
      writtenIpa(americanSpelling)
    return addFirstStress(tidyStress(unifyEnding(ipa)), CMU_WORDS.get(word))
  }

  return {
    transcribe(spelling: string): string {
      const ipa = transcribe(spelling)
      if (stressesSchwa(ipa)) throw new Error(`phonetics.txt: "${spelling}" /${ipa}/ stresses a ə`)
      return ipa
    },
    /** For the end, when every word has been transcribed. */
    refuseUnusedCorrections() {
      const complaints = [
        ...Array.from(needlessCorrections, (word) => `the line of "${word}" changes nothing`),
        ...Array.from(unusedCorrections, (word) => `the dictionary needs no sound of "${word}"`),
      ]
      if (complaints.length > 0) throw new Error(`phonetics.txt:\n${complaints.join('\n')}`)
    },
  }
}

/** "GPS" is spoken letter by letter, with the main stress on the last one. */
function spellOut(abbreviation: string): string {
  const names = Array.from(abbreviation, (letter) => LETTER_NAMES[letter.charCodeAt(0) - 65]!)
  const last = names.pop()!
  return `ˌ${names.join('')}ˈ${last}`.replace(/ɑː(?=ˈ?[aeiə])/g, 'ɑːr')
}

/** One variant in modern signs; empty when it is garbled. */
function cleanIpa(written: string): string {
  // Beside a main stress, a dot between sounds marks a secondary one; it separates variants as well.
  const marked = /['ˈ]/.test(written) ? written.replace(/\.(?=[^\s'ˈ-])/g, ',') : written
  const variants = marked
    .replace(/^[\s/[\]]+|[\s/[\]]+$/g, '')
    .split(/[;；./]|,(?=[\s'-]|[^,]*-$)| {2}|\s-/)
  const [first = '', second = ''] = variants.map((variant) => variant.trim())
  // The source has the American variant of "bath" first.
  let ipa = second && second === first.replace('æ', 'ɑ:') ? second : first
  if (ipa.startsWith('-')) return ''
  for (const [old, modern] of MODERN_SIGNS) ipa = ipa.replace(old, modern)
  const isWhole = /^(?:[aɑɔɜeiu]ː|[ˈˌa-zæðŋɑɒɔəɜɡɪʃʊʌʒθ])+$/.test(ipa)
  return isWhole && !stressesSchwa(tidyStress(ipa)) ? ipa : ''
}

/** A ə is never stressed: such a mark stands in the wrong place, or the vowel is wrong. */
function stressesSchwa(ipa: string): boolean {
  return /[ˈˌ][^aeiouæɑɒɔəɜɪʊʌːˈˌ]*ə(?!ʊ)/.test(ipa)
}

function consonantsOf(ipa: string): string {
  return ipa
    .replace(/tʃ/g, 'c')
    .replace(/dʒ/g, 'g')
    .replace(/[aæɑɒɔəɜɪʊʌeiujwːˈˌ]/g, '')
    .replace(/z/g, 's')
}

function joinUnlessMissing(parts: string[], separator: string): string {
  return parts.every(Boolean) ? parts.join(separator) : ''
}

/** The source has each of these endings in two ways. */
function unifyEnding(ipa: string): string {
  return ipa
    .replace(/([pbtdkɡfvszʃʒnm])əl$/, '$1l')
    .replace(/ʃn$/, 'ʃən')
    .replace(/zm$/, 'zəm')
}

/** The last main stress stays, with no secondary one behind it; a single syllable has none. */
function tidyStress(written: string): string {
  const ipa = written.replace(/ˌ(?=[^aeiouæɑɒɔəɜɪʊʌːˈˌ]*ə(?!ʊ))/g, '')
  if (countSyllables(ipa) < 2) return ipa.replace(/[ˈˌ]/g, '')
  const parts = ipa.split('ˈ')
  const last = parts.pop()!
  if (parts.length === 0) return `ˈ${last.replaceAll('ˌ', '')}`
  return `${parts.join('ˌ').replace(/ˌ+/g, 'ˌ')}ˈ${last.replaceAll('ˌ', '')}`
}

/** The source often leaves out the secondary stress of "disability". */
function addFirstStress(ipa: string, phonemes = ''): string {
  const [start = '', rest] = ipa.split('ˈ')
  const isMissing = rest && !start.includes('ˌ') && countSyllables(start) > 1
  return isMissing && /^[^012]*2/.test(phonemes) ? `ˌ${ipa}` : ipa
}

function countSyllables(ipa: string): number {
  return (ipa.match(VOWELS)?.length ?? 0) + (ipa.match(SYLLABIC_CONSONANT)?.length ?? 0)
}
