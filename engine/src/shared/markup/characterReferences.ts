/** Replaces named and numeric HTML character references by their characters; markup stays plain text. */
export function decodeCharacterReferences(text: string): string {
  if (!text.includes('&')) return text
  // The leading letter keeps the parser from dropping white space at the start.
  const markup = `<!doctype html><body><pre>x${text.replaceAll('<', '&lt;')}`
  const decoded = new DOMParser().parseFromString(markup, 'text/html').body.textContent
  return decoded.slice(1)
}
