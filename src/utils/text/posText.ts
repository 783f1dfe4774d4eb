/** The dictionary's tag for a word's plainest sense, which a later line repeats under its part of speech. */
export const CORE_POS = 'core.'

/** Groups of senses that are no part of speech, so their tags would tell a learner nothing. */
const NAMED_IN_CHINESE = new Map([
  [CORE_POS, '核心义'],
  ['other', '其他'],
])

/** A sense's tag as the user reads it. */
export function posText(pos: string): string {
  return NAMED_IN_CHINESE.get(pos) ?? pos
}

/** The tag behind a text that `posText` gave, for reading stored markup. */
export function posOfText(text: string): string {
  return [...NAMED_IN_CHINESE].find(([, name]) => name === text)?.[0] ?? text
}
