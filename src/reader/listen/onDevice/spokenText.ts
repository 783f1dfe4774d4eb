/*
 * Prepares a sentence for the on-device voice by running it through an ordered table of patterns.
 * Each rule finds one written form and hands its digits to `numberWords.ts`, or puts in a fixed
 * phrase for an abbreviation. What the rules leave then has its dotted initials split and its
 * white space collapsed.
 */
import { escapeRegExp } from '../../../utils/text/escapeRegExp'
import {
  type CurrencySymbol,
  clockTimeToWords,
  currencyToWords,
  numeralToWords,
  ordinalToWords,
  yearToWords,
} from './numberWords'

/** A pattern, and the words for a match and its groups. */
type Rule = [pattern: RegExp, speak: (match: string, ...groups: string[]) => string]

/**
 * After a month and an ordinal day, any four digits count as a year: "July 4th, 1776" ends in
 * "seventeen seventy-six", though the general year rule takes only 19xx and 20xx.
 */
const MONTH_NAMES =
  'January|February|March|April|May|June|July|August|September|October|November|December'

/**
 * Matched with exactly this case, and the final dot goes too.
 */
const TTS_ABBREVIATIONS = {
  'Mr.': 'Mister',
  'Mrs.': 'Missus',
  'Ms.': 'Miz',
  'Dr.': 'Doctor',
  'Prof.': 'Professor',
  'St.': 'Saint',
  'vs.': 'versus',
  'etc.': 'et cetera',
  'e.g.': 'for example',
  'i.e.': 'that is',
  'a.m.': 'a m',
  'p.m.': 'p m',
}

/** The order matters: each rule takes digits that a later, more general one would misread. */
const RULES: Rule[] = [
  [/\b(\d{1,2}):(\d{2})\b/g, (_, hour, minute) => clockTimeToWords(Number(hour), Number(minute))],
  [
    /([$£€])\s?((?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,2})?)/g,
    (_, symbol, amount) => currencyToWords(symbol as CurrencySymbol, amount),
  ],
  [/\b(\d+(?:,\d{3})*(?:\.\d+)?)\s?%/g, (_, share) => `${numeralToWords(share)} percent`],
  [
    new RegExp(String.raw`\b(${MONTH_NAMES})\s+(\d{1,2})(?:st|nd|rd|th)\b(?:,?\s+(\d{4})\b)?`, 'g'),
    (_, month, day, year) =>
      `${month} ${ordinalToWords(Number(day))}${year ? `, ${yearToWords(Number(year))}` : ''}`,
  ],
  [/\b(\d{3}0)s\b/g, (_, decade) => `${yearToWords(Number(decade)).replace(/y$/, 'ie')}s`],
  [/\b(?:19|20)\d{2}\b/g, (year) => yearToWords(Number(year))],
  [/\b(\d{1,3})(?:st|nd|rd|th)\b/g, (_, place) => ordinalToWords(Number(place))],
  [/\b\d{1,3}(?:,\d{3})+(?:\.\d+)?\b/g, numeralToWords],
  [/\b\d+\.\d+\b/g, numeralToWords],
  [/\b\d+\b/g, numeralToWords],
  ...Object.entries(TTS_ABBREVIATIONS).map(
    ([written, spoken]): Rule => [new RegExp(`\\b${escapeRegExp(written)}`, 'g'), () => spoken],
  ),
]

/** Spells out what the on-device model cannot read: numbers, times, money and abbreviations. */
export function normalizeTtsText(text: string): string {
  // Each rule sees the previous one's result, so digits already turned into words cannot match
  // again.
  const spoken = RULES.reduce((result, [pattern, speak]) => result.replace(pattern, speak), text)
  // Initials come after the abbreviations, or "e.g." would be read as "e g".
  return spellOutInitialisms(spoken).replace(/\s+/g, ' ').trim()
}

/** "U.S.A." becomes "U S A". */
function spellOutInitialisms(text: string): string {
  return text.replace(/\b(?:[A-Za-z]\.){2,}/g, (letters) => letters.replaceAll('.', ' ').trim())
}
