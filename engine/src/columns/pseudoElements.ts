const RULES = `
[data-nuvik-without~="before"]::before, [data-nuvik-without~="after"]::after { content: none !important }
[data-nuvik-without~="initial"]::first-letter { all: unset !important }`

/** Takes from a copied element what it must not generate; inline styles cannot reach that. */
export function dropGenerated(copy: HTMLElement, what: 'before' | 'after' | 'initial'): void {
  copy.dataset.nuvikWithout = `${copy.dataset.nuvikWithout ?? ''} ${what}`
}

/** Few pages need these rules, and a new style sheet costs a pass over the whole chapter. */
export function addGeneratedRules(content: HTMLElement): void {
  if (!content.querySelector('[data-nuvik-without]')) return
  const rules = content.ownerDocument.createElement('style')
  rules.textContent = RULES
  content.append(rules)
}
