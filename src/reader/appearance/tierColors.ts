/** The page's tier colours for the app's own controls; the values are in the engine's `marks/tierColors.css`. */
export const TIER_SIMPLE_COLOR = 'var(--tier-simple)'

/** Indexed by tier; the base vocabulary, tier 0, has no colour. */
export const TIER_COLOR_BY_TIER: readonly string[] = [
  'transparent',
  ...Array.from({ length: 7 }, (_, index) => `var(--tier-${index + 1})`),
]
