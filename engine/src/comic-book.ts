/**
 * Throws on each call, which the return type `never` tells callers.
 */
export function makeComicBook(): never {
  throw new Error('CBZ/Comic not supported in this lite build')
}
