import { type CfiPath, type CfiStep, isCfiRange, type ParsedCfi } from './model'
import { wrap } from './wrapping'

/** The text of a parsed CFI, in the one form that positions are stored in. */
export function cfiToString(cfi: ParsedCfi): string {
  if (!isCfiRange(cfi)) return wrap(pathToString(cfi))
  const parts = cfi.end ? [cfi.parent, cfi.start, cfi.end] : [cfi.parent, cfi.start]
  return wrap(parts.map(pathToString).join(','))
}

function pathToString(path: CfiPath): string {
  return path.map((level) => level.map(partToString).join('')).join('!')
}

function partToString({ index, id, offset, temporal, spatial, text, side }: CfiStep): string {
  const bias = side ? `;s=${side}` : ''
  let written = `/${index}`
  if (id) written += `[${escapeAssertion(id)}${bias}]`
  // An offset into an element would count its children, which marks change.
  if (offset !== undefined && index % 2 === 1) written += `:${offset}`
  if (temporal) written += `~${temporal}`
  if (spatial) written += `@${spatial.join(':')}`
  if (text || (bias && !id)) written += `[${(text ?? []).map(escapeAssertion).join(',')}${bias}]`
  return written
}

function escapeAssertion(text: string): string {
  return text.replace(/[\^[\](),;=]/g, '^$&')
}
