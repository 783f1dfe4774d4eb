/*
 * Splits the parts of speech for one word into those of its dictionary groups and the remaining
 * ones of a fixed list, each with a short Chinese name.
 */
import { POS_OPTIONS } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'

export interface PosChoice {
  /** Such as "n.". */
  key: string
  /** Its Chinese name. */
  short: string
}

/** What the sheet of parts of speech offers, and where the choice goes. */
export interface PosSheetPayload {
  current: string
  /** Those that the dictionary gives for the word. */
  dictItems: PosChoice[]
  extraItems: PosChoice[]
  onPick: (key: string) => void
}

/**
 * The sheet offers the remaining ones in this order.
 */
const POS_KEYS =
  'n. v. vt. vi. adj. adv. prep. conj. pron. det. aux. phr. num. int. art. abbr. other'.split(' ')

const POS_EXTRA_LABELS = new Map([
  ['num.', '数词'],
  ['int.', '感叹词'],
  ['art.', '冠词'],
  ['abbr.', '缩写'],
  ['other', '其他'],
])

export function posChoices(
  groups: SenseCandidateGroup[],
  current: string,
): Pick<PosSheetPayload, 'dictItems' | 'extraItems'> {
  // The name is the label up to its first space, so "动词 verb" gives "动词".
  const dictItems = groups.map(({ pos, posLabel }) => ({
    key: pos,
    short: pos === 'other' ? posKeyLabel(pos) : firstWord(posLabel),
  }))
  // A current key outside the list goes in front, so that it can still be shown as chosen. If a
  // group has it, the filter below takes it out again.
  const keys = !current || POS_KEYS.includes(current) ? POS_KEYS : [current, ...POS_KEYS]
  const extraItems = keys
    .filter((key) => !groups.some(({ pos }) => pos === key))
    .map((key) => ({ key, short: posKeyLabel(key) }))
  return { dictItems, extraItems }
}

function posKeyLabel(key: string): string {
  const label = POS_OPTIONS.find(({ value }) => value === key)?.label
  // The labels above win over `POS_OPTIONS`, and a key that neither knows is its own name.
  return POS_EXTRA_LABELS.get(key) ?? (label ? firstWord(label) : key)
}

function firstWord(label: string): string {
  return label.split(' ')[0]!
}
