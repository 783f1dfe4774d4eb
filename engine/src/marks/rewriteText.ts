import { bumpDomRev } from './domRevision'

/**
 * Before a pass that replaces text nodes of a chapter without changing its letters: notes what lives
 * in the text. Call the answer after the last change with the number of texts that were replaced.
 */
export function beginRewrite(doc: Document): (replaced: number) => void {
  return (replaced) => {
    if (replaced > 0) bumpDomRev(doc)
  }
}

/** Runs such a pass in one go and answers how many texts it replaced. */
export function rewriteText(doc: Document, pass: () => number): number {
  const finish = beginRewrite(doc)
  let replaced = 0
  try {
    replaced = pass()
  } finally {
    finish(replaced)
  }
  return replaced
}
