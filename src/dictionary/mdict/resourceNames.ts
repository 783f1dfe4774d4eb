/**
 * Finds the MIME type of a dictionary resource by its extension, and reduces resource names to a
 * key that ignores case and punctuation.
 */
const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['css', 'text/css'],
  ['js', 'text/javascript'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['svg', 'image/svg+xml'],
  ['webp', 'image/webp'],
  ['woff', 'font/woff'],
  ['woff2', 'font/woff2'],
  ['ttf', 'font/ttf'],
  ['otf', 'font/otf'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['ogg', 'audio/ogg'],
  ['spx', 'audio/ogg'],
])

export const UNKNOWN_MIME_TYPE = 'application/octet-stream'

export function mdictMimeType(name: string): string {
  // "A.PNG" gives image/png; a missing or unlisted extension gives the default.
  return MIME_TYPES.get(/\.(\w+)$/.exec(name.toLowerCase())?.[1] ?? '') ?? UNKNOWN_MIME_TYPE
}

/** Entries write "img/A.png" where the `.mdd` has "\img\a.png". */
export function resourceKeyForm(name: string): string {
  // Both names become "imgapng", since slashes and dots go too.
  return name.toLowerCase().replace(/[^a-z0-9]/g, '')
}
