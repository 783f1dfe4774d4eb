/** Stands in for the root of the container, so that the platform can resolve paths in it. */
const ROOT = 'https://book.invalid/'

/** Turns a reference written in one file of the book into a path from the root, fragment included. */
export function resolveURL(reference: string, base: string): string {
  const plain = reference.replace(/%2c/gi, ',').replace(/%3a/gi, ':')
  try {
    if (base.includes(':') && !base.startsWith('OEBPS')) return new URL(plain, base).href
    const url = new URL(plain, ROOT + encodeURI(base))
    url.search = ''
    return decodeURI(url.href.replace(ROOT, ''))
  } catch (error) {
    console.warn(error)
    return plain
  }
}

/** Decodes a path once more; one that holds a bare "%" stays as it is. */
export function decodePath(path: string): string {
  try {
    return decodeURI(path)
  } catch {
    return path
  }
}

export function withoutFragment(href: string): string {
  return href.split('#', 1)[0]!
}
