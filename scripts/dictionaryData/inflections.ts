import type { Ecdict } from './ecdict.ts'
import { IRREGULAR_FORMS } from './lists.ts'
import type { GlossLine } from './sourceGlosses.ts'

export interface Inflection {
  lemma: string
  /** Letters of `FORM_NAMES`. */
  kinds: string
  /** Made by a plain suffix rule. */
  isRegular: boolean
}

const FORM_NAMES = [
  ['p', '过去式'],
  ['d', '过去分词'],
  ['i', '现在分词'],
  ['3', '第三人称单数'],
  ['r', '比较级'],
  ['t', '最高级'],
  ['s', '复数'],
] as const

const REGULAR_ENDINGS = [
  ['ing', 'i'],
  ['ed', 'pd'],
  ['est', 't'],
  ['er', 'r'],
  ['s', 's'],
] as const

/** The headwords that are forms of another one. */
export function findInflections(ecdict: Ecdict): Map<string, Inflection> {
  const inflections = new Map<string, Inflection>()
  const add = (form: string, lemma: string, kinds: string) =>
    inflections.set(form, { lemma, kinds, isRegular: followsSuffixRule(form, lemma) })
  for (const [form, { rows }] of ecdict) {
    for (const { exchange } of rows) {
      const lemma = /(?:^|\/)0:([^/]+)/.exec(exchange)?.[1]?.toLowerCase()
      const kinds = /(?:^|\/)1:([^/]+)/.exec(exchange)?.[1]
      if (!lemma || !kinds || lemma === form || !ecdict.has(lemma)) continue
      add(form, lemma, kinds)
      break
    }
  }
  for (const [form, value] of IRREGULAR_FORMS) {
    const [lemma = '', kinds = ''] = value.split(' ')
    add(form, lemma, kinds)
  }
  return inflections
}

/** For a regular form that the source doesn't name, such as "traveling". */
export function regularInflection(form: string, lemma: string): Inflection | undefined {
  const [, kinds] = REGULAR_ENDINGS.find(([ending]) => form.endsWith(ending)) ?? []
  const isRegular = followsSuffixRule(form, lemma)
  return kinds && isRegular ? { lemma, kinds, isRegular } : undefined
}

/** A line such as "v. go的过去式". It makes the lemma's entry the primary one in a look-up. */
export function inflectionNote({ lemma, kinds }: Inflection): GlossLine | undefined {
  const names = FORM_NAMES.filter(([kind]) => kinds.includes(kind)).map(([, name]) => name)
  if (names.length === 0) return undefined
  const nominalPos = /[rt]/.test(kinds) ? 'adj.' : 'n.'
  const pos = /[pdi3]/.test(kinds) ? 'v.' : nominalPos
  return { pos, senses: [`${lemma}的${names.join('和')}`], isNote: true }
}

/** Whether a form is made by a plain suffix rule, as "gaped" is of "gape". */
export function followsSuffixRule(form: string, lemma: string): boolean {
  const stems = [lemma, lemma.replace(/e$/, '').replace(/y$/, 'i'), lemma + lemma.at(-1)]
  return ['s', 'es', 'ed', 'ing', 'er', 'est'].some((suffix) =>
    stems.some((stem) => form === stem + suffix),
  )
}
