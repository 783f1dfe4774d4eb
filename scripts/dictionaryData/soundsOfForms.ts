type Ending = [letters: string, addSound: (ipa: string, base: string) => string]

const ENDINGS: Ending[] = [
  ['s', addS],
  ['es', addS],
  ["'s", addS],
  ['ed', (ipa) => ipa + (/[td]$/.test(ipa) ? 'ɪd' : /[pkfθsʃ]$/.test(ipa) ? 't' : 'd')],
  ['ing', (ipa, base) => `${beforeVowel(ipa, base)}ɪŋ`],
  ['er', (ipa, base) => `${beforeVowel(ipa, base)}ə`],
  ['est', (ipa, base) => `${beforeVowel(ipa, base)}ɪst`],
  ['able', (ipa, base) => `${beforeVowel(ipa, base)}əbl`],
  ['ly', addLy],
  ['ally', (ipa) => `${ipa}li`],
  ['ness', (ipa) => `${beforeConsonant(ipa)}nɪs`],
  ['less', (ipa) => `${beforeConsonant(ipa)}lɪs`],
  ['ful', (ipa) => `${beforeConsonant(ipa)}fʊl`],
  ['ment', (ipa) => `${beforeConsonant(ipa)}mənt`],
]

/** The IPA of a word that is made of a base and a regular ending, such as "calmly". */
export function ipaOfDerived(
  word: string,
  ipaOf: (base: string) => string,
  lemma?: string,
): string {
  for (const [letters, addSound] of ENDINGS) {
    if (!word.endsWith(letters) || (letters === 's' && word.endsWith('ss'))) continue
    const bases = lemma ? [lemma] : basesOf(word.slice(0, -letters.length), letters)
    for (const base of bases) {
      const ipa = /[^-]{3}$/.test(base) ? ipaOf(base) : ''
      if (ipa) return addSound(ipa, base)
    }
  }
  return ''
}

/** What may have stood before the ending: "make" for "making", "happy" for "happily". */
function basesOf(stem: string, ending: string): string[] {
  const bases = [stem.replace(/i$/, 'y')]
  if (stem.at(-1) === stem.at(-2)) bases.push(stem.slice(0, -1))
  if (/^[aei]/.test(ending)) {
    const lostE = /(?:^|[^aeiou])[aeiouy][^aeiouy]$/.test(stem)
    bases.splice(lostE ? 0 : bases.length, 0, `${stem}e`)
  }
  if (ending === 'ly') bases.push(`${stem}le`, `${stem}l`)
  return bases
}

function addS(ipa: string): string {
  return ipa + (/[szʃʒ]$/.test(ipa) ? 'ɪz' : /[ptkfθ]$/.test(ipa) ? 's' : 'z')
}

/** "gentle" loses its l, "total" a syllable's beginning. */
function addLy(ipa: string, base: string): string {
  const stem = beforeConsonant(ipa)
  if (!stem.endsWith('l')) return `${stem}li`
  const isSyllable = /[^aeiouɪʊɒɔɜɑʌæː]l$/.test(stem) && !base.endsWith('le')
  return `${isSyllable ? stem.replace(/ə?l$/, 'ə') : stem.slice(0, -1)}li`
}

/** A written r is spoken again before a vowel. */
function beforeVowel(ipa: string, base: string): string {
  return beforeConsonant(ipa) + (/re?$/.test(base) && /[əː]$/.test(ipa) ? 'r' : '')
}

function beforeConsonant(ipa: string): string {
  return ipa.replace(/i$/, 'ɪ')
}
