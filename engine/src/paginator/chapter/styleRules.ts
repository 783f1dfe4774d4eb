/** The style sheets of a chapter and all rules in them, nested and imported ones included. */
export function styleRulesOf(doc: Document): (CSSStyleSheet | CSSRule)[] {
  return [...doc.styleSheets].flatMap(withNested)
}

/** Only the rules that style elements. */
export function elementRulesOf(doc: Document): CSSStyleRule[] {
  return styleRulesOf(doc).filter((rule) => rule instanceof doc.defaultView!.CSSStyleRule)
}

function withNested(parent: CSSStyleSheet | CSSRule): (CSSStyleSheet | CSSRule)[] {
  return [parent, ...rulesIn(parent).flatMap(withNested)]
}

function rulesIn(parent: CSSStyleSheet | CSSRule): CSSRule[] {
  const holder = 'styleSheet' in parent ? (parent.styleSheet as CSSStyleSheet | null) : parent
  try {
    return holder && 'cssRules' in holder ? [...(holder.cssRules as CSSRuleList)] : []
  } catch {
    // A sheet from the web, or one that has not loaded, refuses to be read.
    return []
  }
}
