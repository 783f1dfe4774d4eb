const references = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' } as const
const characters = new Map(Object.entries(references).map(([plain, escaped]) => [escaped, plain]))

/** Makes text safe between tags and in attribute values in double quotes. */
export function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => references[character as keyof typeof references])
}

/** Gives back exactly what `escapeHtml` was given; other references stay as they are. */
export function unescapeHtml(html: string): string {
  return html.replace(/&(?:amp|lt|gt|quot);/g, (reference) => characters.get(reference as never)!)
}
