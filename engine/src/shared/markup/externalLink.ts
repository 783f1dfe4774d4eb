/** True when a link leaves the book: it names a scheme other than "blob" and the book's own. */
export function isExternalLink(uri: string, ownScheme = 'blob'): boolean {
  const scheme = /^\w+:/.exec(uri)?.[0].toLowerCase()
  return scheme !== undefined && !scheme.startsWith('blob') && !scheme.startsWith(ownScheme)
}
