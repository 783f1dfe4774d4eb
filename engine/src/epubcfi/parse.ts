/*
 * Turns the tokens of a CFI into steps, levels and paths. Commas are split off first, then "!"
 * separates levels, and each level folds its tokens into steps. Anything but a slash modifies the
 * latest step, so order matters.
 */
import type { CfiLevel, CfiPath, CfiStep, ParsedCfi } from './model'
import { type CfiToken, tokenizer } from './tokenize'
import { unwrap } from './wrapping'

/** Reads a CFI, wrapped or bare. Nothing is checked except that a level begins with a step. */
export function parse(cfi: string): ParsedCfi {
  // An empty part is still an array and thus truthy: "/4,," is a range with two empty ends,
  // whereas "/4,/2" has no end at all.
  const [parent = [], start, end] = split(tokenizer(unwrap(cfi)), ',')
  if (!start) return parsePath(parent)
  return {
    parent: parsePath(parent),
    start: parsePath(start),
    ...(end && { end: parsePath(end) }),
  }
}

function parsePath(tokens: CfiToken[]): CfiPath {
  return split(tokens, '!').map(parseLevel)
}

function parseLevel(tokens: CfiToken[]): CfiLevel {
  const steps: CfiLevel = []
  let previous: CfiToken | undefined
  for (const token of tokens) {
    if (token.kind === '/') steps.push({ index: token.value })
    else addToStep(steps.at(-1), token, previous?.kind === '/')
    previous = token
  }
  return steps
}

function addToStep(step: CfiStep | undefined, token: CfiToken, afterIndex: boolean): void {
  if (!step) throw new Error(`CFI level begins with "${token.kind}" instead of a step`)
  if (token.kind === ':') step.offset = token.value
  else if (token.kind === '~') step.temporal = token.value
  else if (token.kind === '@') step.spatial = [...(step.spatial ?? []), token.value]
  else if (token.kind === ';s') step.side = token.value
  else if (token.kind === '[') {
    // In /4[id] the bracket directly follows the index and names an id; in /3:2[before,after] the
    // offset intervenes, so both values are collected as text.
    if (afterIndex && token.value) step.id = token.value
    else step.text = [...(step.text ?? []), token.value]
  }
}

function split(tokens: CfiToken[], kind: '!' | ','): CfiToken[][] {
  const parts: CfiToken[][] = [[]]
  for (const token of tokens) {
    if (token.kind === kind) parts.push([])
    else parts.at(-1)!.push(token)
  }
  return parts
}
