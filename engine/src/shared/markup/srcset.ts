interface SrcsetCandidate {
  url: string
  /** Such as "2x" or "480w"; empty when there is none. */
  descriptor: string
}

/** Reads a srcset as browsers do; the commas inside a data URL belong to it. */
export function parseSrcset(srcset: string): SrcsetCandidate[] {
  const candidates: SrcsetCandidate[] = []
  let rest = srcset.replace(/^[\s,]+/, '')
  while (rest) {
    const [url] = /^\S+/.exec(rest)!
    rest = rest.slice(url.length)
    if (url.endsWith(',')) {
      candidates.push({ url: url.replace(/,+$/, ''), descriptor: '' })
    } else {
      const length = descriptorLength(rest)
      candidates.push({ url, descriptor: rest.slice(0, length).trim() })
      rest = rest.slice(length)
    }
    rest = rest.replace(/^[\s,]+/, '')
  }
  return candidates
}

/** Up to the next comma that no parentheses enclose. */
function descriptorLength(text: string): number {
  let depth = 0
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '(') depth++
    else if (text[i] === ')') depth = Math.max(0, depth - 1)
    else if (text[i] === ',' && depth === 0) return i
  }
  return text.length
}

export async function rewriteSrcset(
  srcset: string,
  load: (reference: string) => Promise<string>,
): Promise<string> {
  const rewritten: string[] = []
  for (const { url, descriptor } of parseSrcset(srcset)) {
    if (url) rewritten.push(`${await load(url)} ${descriptor}`.trim())
  }
  return rewritten.join(', ')
}

/**
 * For a document whose references have been replaced: a candidate that still names a file leads
 * nowhere, and the browser would prefer it to a `src` that works.
 */
export function dropDeadCandidates(doc: Document): void {
  for (const element of doc.querySelectorAll('[srcset]')) {
    const live = parseSrcset(element.getAttribute('srcset')!)
      .filter(({ url }) => /^(blob|data|https?):/i.test(url))
      .map(({ url, descriptor }) => `${url} ${descriptor}`.trim())
    if (live.length) element.setAttribute('srcset', live.join(', '))
    else element.removeAttribute('srcset')
  }
}
