import { PHONEMES } from './lists.ts'

interface VowelPlace {
  /** The letters that spell the vowel; empty where they can't be told. */
  letters: string
  previous: string
  next: string
  /** An r follows that the British speak, since a vowel follows on it. */
  isRSpoken: boolean
}

/** The consonants that can begin a syllable. */
const ONSET = /(?:s?[ptk][rlwj]?|[bdɡfθ][rlwj]?|s[mnlwf]?|ʃr?|tʃ|dʒ|[mnhvð]j?|[lrwjzʒ])$/
const STRESS_MARKS: Record<string, string> = { 0: '', 1: 'ˈ', 2: 'ˌ' }
const VOWELS_BEFORE_R: Record<string, string> = {
  AA: 'ɑː',
  AO: 'ɔː',
  AW: 'aʊə',
  AY: 'aɪə',
  EH: 'eə',
  IH: 'ɪə',
  IY: 'ɪə',
  UH: 'ʊə',
}

/** A word's British IPA from the phonemes of an American dictionary and the spelling. */
export function toBritishIpa(word: string, phonemes: string): string {
  // Some lines end in a comment.
  const sounds = phonemes.replace(/ #.*/, '').split(' ')
  const letters = lettersOfVowels(word, sounds.filter(isVowel).length)
  let ipa = ''
  let consonants = ''
  for (const [place, sound] of sounds.entries()) {
    const next = sounds[place + 1] ?? ''
    if (!isVowel(sound)) {
      if (sound !== 'R' || isVowel(next) || !ipa) consonants += PHONEMES.get(sound)
      continue
    }
    const vowel = britishVowel(sound, {
      letters: letters.shift() ?? '',
      previous: sounds[place - 1] ?? '',
      next,
      isRSpoken: next === 'R' && isVowel(sounds[place + 2] ?? ''),
    })
    // The stress mark goes before the longest possible onset.
    const onset = ipa ? consonants.length - (ONSET.exec(consonants)?.[0].length ?? 0) : 0
    const mark = STRESS_MARKS[sound.at(-1)!]
    ipa += consonants.slice(0, onset) + mark + consonants.slice(onset) + vowel
    consonants = sound.startsWith('ER') && isVowel(next) ? 'r' : ''
  }
  return ipa + consonants
}

function britishVowel(sound: string, { letters, previous, next, isRSpoken }: VowelPlace): string {
  const name = sound.slice(0, -1)
  const isStressed = !sound.endsWith('0')
  if (isRSpoken && name === 'EH' && letters === 'e') return 'e'
  if (isRSpoken && name === 'IH' && letters === 'i') return 'ɪ'
  if (next === 'R' && VOWELS_BEFORE_R[name]) return VOWELS_BEFORE_R[name]
  switch (name) {
    case 'AA':
      return letters === 'a' && previous !== 'W' ? 'ɑː' : 'ɒ'
    case 'AO':
      return letters === 'o' ? 'ɒ' : 'ɔː'
    case 'AH':
      if (isStressed || (letters === 'u' && !previous)) return 'ʌ'
      return /^[iy]$/.test(letters) || (letters === 'e' && next === 'D') ? 'ɪ' : 'ə'
    case 'IY':
      return isStressed ? 'iː' : next ? 'ɪ' : 'i'
    case 'UW':
      return /^[TDN]$/.test(previous) && /^(?:u|e)/.test(letters) ? 'juː' : 'uː'
    case 'ER':
      return isStressed ? 'ɜː' : 'ə'
    default:
      return PHONEMES.get(name) ?? ''
  }
}

/** Without the silent letters at a word's end, there is a group of letters for each vowel. */
function lettersOfVowels(word: string, vowelCount: number): string[] {
  const bare = word.replace(/[^a-z]/g, '').replace(/qu/g, 'kw')
  const withoutSilentE = bare.replace(/([^aeiouyl])e(s?)$/, '$1$2').replace(/([^dt])ed$/, '$1d')
  return (
    [bare, withoutSilentE]
      .map((spelling) => spelling.match(/[aeiouy]+(?:w(?![aeiouy]))?/g) ?? [])
      .find((groups) => groups.length === vowelCount) ?? []
  )
}

function isVowel(sound: string): boolean {
  return /\d$/.test(sound)
}
