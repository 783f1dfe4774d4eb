import { guessEncoding, guessWithoutBig5, type TxtEncoding } from './guessEncoding'
import { type HeadingStyle, NUMBER_WORDS, NUMERALS } from './headings'
import { TXT_RULE_VERSION, type TxtRuleVersion } from './ruleVersion'

interface TxtRules {
  /** For a text that has no byte-order mark and is not whole as UTF-8. */
  guessEncoding: (bytes: Uint8Array) => TxtEncoding
  /** The plainest first. The first that a text has numbered headings of tells its chapters. */
  headingStyles: HeadingStyle[]
}

/**
 * In what the versions differ. Places in the books of a version count the letters and chapters that it
 * made, so it must go on making them: better rules are a new version.
 */
export const TXT_RULES: Readonly<Record<TxtRuleVersion, TxtRules>> = {
  'txt-rules-1': {
    guessEncoding: () => 'windows-1252',
    headingStyles: [NUMERALS],
  },
  'txt-rules-2': {
    guessEncoding: guessWithoutBig5,
    headingStyles: [NUMERALS, NUMBER_WORDS],
  },
  'txt-rules-3': {
    guessEncoding,
    headingStyles: [NUMERALS, NUMBER_WORDS],
  },
}

/** A backup may come from a newer release, whose rules are not known here. */
export function txtRulesOf(version: TxtRuleVersion): TxtRules {
  return TXT_RULES[version] ?? TXT_RULES[TXT_RULE_VERSION]
}
