import colors from '../tierColors.css?inline'

/**
 * A span must not be noticed by itself: neither the book's rules for spans nor the reader's rules for all
 * elements may change the type in it. Browsers other than Safari round the width of every piece of text up,
 * mostly to 1/64 px, which would break some lines of a long chapter elsewhere; the margin takes that back.
 */
const RESET = `
[class^="tcl-"] { all: unset !important; }
@supports not (font: -apple-system-body) {
  [class^="tcl-"] { margin-inline-start: -0.015625px !important; }
}`

/** For words that fonts set closer to the character before, which a margin between the two would end. */
export const KERNED_STYLE = 'margin: 0 !important'

const gateRule = (gate: string, name: string) =>
  `:root${gate} .tcl-${name} { color: var(--tier-${name}) !important; }`

/** Only the attributes of the root decide what shows. */
export const TIER_CSS = [
  colors,
  RESET,
  ...[0, 1, 2, 3, 4, 5, 6, 7].map((tier) => gateRule(`[data-tier-on~="${tier}"]`, String(tier))),
  ...[0, 1, 2].map((segment) => gateRule('[data-tier-on~="7"]', `beyond-${segment}`)),
  gateRule('[data-tier-on~="1"][data-tier-simple="1"]', 'simple'),
].join('\n')
