interface BadgeColor {
  bg: string
  fg: string
}

// Each ink keeps its hue in both themes and reaches 4.5 : 1 on its ground.
const VERB = { bg: 'rgba(52,199,89,0.16)', fg: 'light-dark(#20753E, #4CCE79)' }
const LINK_WORD = { bg: 'rgba(0,184,217,0.16)', fg: 'light-dark(#146E7B, #33C9DE)' }
const PRONOUN = { bg: 'rgba(255,100,130,0.16)', fg: 'light-dark(#C8002E, #FF7E9C)' }

const POS_BADGE_COLORS: ReadonlyMap<string, BadgeColor> = new Map([
  ['n.', { bg: 'rgba(91,141,239,0.16)', fg: 'light-dark(#0D5ADB, #7BA9F7)' }],
  ['v.', VERB],
  ['vt.', VERB],
  ['vi.', VERB],
  ['aux.', VERB],
  ['adj.', { bg: 'rgba(233,162,59,0.16)', fg: 'light-dark(#8F5B0C, #F0B04E)' }],
  ['adv.', { bg: 'rgba(175,82,222,0.16)', fg: 'light-dark(#9224D0, #C585EA)' }],
  ['prep.', LINK_WORD],
  ['conj.', LINK_WORD],
  ['det.', LINK_WORD],
  ['pron.', PRONOUN],
  ['intj.', PRONOUN],
  ['phr.', { bg: 'rgba(255,149,0,0.16)', fg: 'light-dark(#975600, #FFA62E)' }],
])

const OTHER = { bg: 'var(--pos-badge-bg)', fg: 'var(--pos-badge-fg)' }

/** The colours of a part of speech wherever it stands in a badge. */
export function posBadgeColor(pos: string): BadgeColor {
  return POS_BADGE_COLORS.get(pos) ?? OTHER
}
