/**
 * Spells out cardinals, ordinals, decimals, years, money and clock times in English. The functions
 * share `numberToWords`, which takes off the largest scale that fits and calls itself for the
 * count and the rest. Numerals that still have commas or decimals pass through `splitNumeral`
 * first. The functions expect whole numbers of 0 or more, or plain digit strings, as the patterns
 * in `spokenText.ts` pick them out.
 */
const CARDINALS = `zero one two three four five six seven eight nine ten eleven twelve thirteen
  fourteen fifteen sixteen seventeen eighteen nineteen`.split(/\s+/)
/**
 * The position is the value, as in `CARDINALS`: `ordinalToWords` uses the index from one list in
 * the other.
 */
const ORDINALS = `zeroth first second third fourth fifth sixth seventh eighth ninth tenth eleventh
  twelfth thirteenth fourteenth fifteenth sixteenth seventeenth eighteenth nineteenth`.split(/\s+/)
/** From twenty on. */
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

/** Largest first. */
const SCALES = [
  [1e9, 'billion'],
  [1e6, 'million'],
  [1e3, 'thousand'],
  [100, 'hundred'],
] as const

/** The unit and its hundredth, each as one and as many. */
const CURRENCY_WORDS = {
  $: { unit: ['dollar', 'dollars'], cent: ['cent', 'cents'] },
  '£': { unit: ['pound', 'pounds'], cent: ['penny', 'pence'] },
  '€': { unit: ['euro', 'euros'], cent: ['cent', 'cents'] },
} as const

export type CurrencySymbol = keyof typeof CURRENCY_WORDS

/** A whole number of 0 or more, without "and": 1250 is "one thousand two hundred fifty". */
function numberToWords(value: number): string {
  // A very long run of digits becomes Infinity, which stays Infinity when divided, so the
  // recursion below would not end.
  if (!Number.isFinite(value)) return String(value)
  if (value < 20) return CARDINALS[value]!
  // Below 100 no scale fits, so the size is 10 without a name: 45 gives the count 4, `TENS[2]` and
  // the rest 5, "forty-five".
  const [size, name] = SCALES.find(([size]) => value >= size) ?? [10]
  const count = Math.floor(value / size)
  const head = name ? `${numberToWords(count)} ${name}` : TENS[count - 2]!
  const rest = value % size
  return rest === 0 ? head : `${head}${name ? ' ' : '-'}${numberToWords(rest)}`
}

/** Only the last word differs from the cardinal number. */
export function ordinalToWords(value: number): string {
  // In 21 "one" becomes "first"; a word outside the table takes "th", so "twenty" gives
  // "twentieth".
  return numberToWords(value).replace(
    /[a-z]+$/,
    (word) => ORDINALS[CARDINALS.indexOf(word)] ?? `${word.replace(/y$/, 'ie')}th`,
  )
}

/** Digits with or without thousands commas and decimals. */
export function numeralToWords(numeral: string): string {
  const [whole, decimals] = splitNumeral(numeral)
  const words = numberToWords(whole)
  if (!decimals) return words
  return `${words} point ${[...decimals].map((digit) => CARDINALS[Number(digit)]).join(' ')}`
}

export function yearToWords(year: number): string {
  // 2005 is "two thousand five", while 1999 splits into "nineteen ninety-nine".
  if (year < 1000 || year % 1000 === 0 || (year > 2000 && year < 2010)) return numberToWords(year)
  const rest = year % 100
  return `${numberToWords(Math.floor(year / 100))} ${rest === 0 ? 'hundred' : numberToWords(rest)}`
}

export function currencyToWords(symbol: CurrencySymbol, amount: string): string {
  const { unit, cent } = CURRENCY_WORDS[symbol]
  const [whole, decimals] = splitNumeral(amount)
  // Padding turns the "5" of "3.5" into 50 cents rather than 5.
  const cents = Number(decimals.padEnd(2, '0'))
  if (cents === 0) return counted(whole, unit)
  return whole === 0 ? counted(cents, cent) : `${counted(whole, unit)} and ${counted(cents, cent)}`
}

export function clockTimeToWords(hours: number, minutes: number): string {
  if (minutes === 0) return `${numberToWords(hours)} o'clock`
  return `${numberToWords(hours)} ${minutes < 10 ? 'oh ' : ''}${numberToWords(minutes)}`
}

/**
 * The decimals stay text, so that the zero in "3.05" is still there to be read.
 */
function splitNumeral(numeral: string): [whole: number, decimals: string] {
  const [whole, decimals = ''] = numeral.replaceAll(',', '').split('.')
  return [Number(whole), decimals]
}

function counted(count: number, [one, many]: readonly [string, string]): string {
  return `${numberToWords(count)} ${count === 1 ? one : many}`
}
