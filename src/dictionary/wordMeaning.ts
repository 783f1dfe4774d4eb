import { CORE_POS } from '../utils/text/posText'
import {
  type GlossLine,
  glossLines,
  groupLines,
  type PosGroup,
  type SenseCandidateGroup,
  splitDefinitionParts,
} from './glossLines'
import { isVerb, verbLemma } from './lemmaCandidates'
import { phoneticOf, type SoundedEntries } from './phoneticOf'
import type { DictEntry, DictHeadwordEntry, ExampleItem, FoundEntries } from './worker/protocol'

/** What a word means as it stands in a text or in a list. */
export interface WordMeaning {
  /** The word that a card teaches: "call" for "called", but "spectacles" for itself. */
  headword: string
  phonetic: string
  /** The headword's own, for what it says beside its senses. */
  entry: DictEntry
  /** They begin with what the word as written mostly means in books. */
  groups: SenseCandidateGroup[]
}

interface Sense extends Omit<PosGroup, 'definitions'> {
  text: string
  example: ExampleItem
  source: DictHeadwordEntry
}

/** Their form in -s is mostly "he makes"; that of every other word is a plural first. */
const VERBS_IN_S = new Set(
  `amount be bear beat begin break burn call care carry catch come cost cover cut deal die do drag
  draw employ fall feed feel fill find flow get give go have help hide hit hold hurt keep kill
  know last lead lie lift live look love make mean meet move need nod open pass pay play produce
  push put raise reach refuse return ride rise run say see seem show sink sit sleep smell sound
  spread stand start stay stir stop strike suit suspect swim swing take talk tell think throw
  travel try turn wait want yield`.split(/\s+/),
)

/** Parts of speech that an ending doesn't tell apart. */
const POS_FAMILIES = new Map([
  ['vt.', 'v.'],
  ['vi.', 'v.'],
  ['aux.', 'v.'],
  ['adv.', 'adj.'],
  ['det.', 'adj.'],
])

/**
 * The one place that decides what a form of a word means. A form has senses of its own and those of its
 * base, and none are lost. The base's come first where the form's entry begins by naming the base, as
 * in "v. think的过去式".
 */
export function wordMeaning(
  written: string,
  found: FoundEntries & SoundedEntries,
): WordMeaning | null {
  const { form = written.toLowerCase(), allEntries } = found
  const own = allEntries.find(({ headword }) => headword.toLowerCase() === form)
  const bases = allEntries.filter((entry) => entry !== own)
  const notes = own ? glossLines(own.entry).filter(({ isNote }) => isNote) : []
  const { isBaseFirst, senses: ownSenses } = readAsWritten(own, written)
  const baseSenses = expectedSenses(bases, form, notes)

  const [first] = ownSenses
  // The entry of "called" only says with which of its senses "call" begins there.
  const ordersVerb = first && isVerbSense(first) && !isVerb(form) && baseSenses.some(isVerbSense)
  const isMereForm = isBaseFirst || ordersVerb
  const main = (isMereForm && baseSenses[0]?.source) || first?.source || bases[0] || own
  if (!main) return null
  const senses = isBaseFirst ? [...baseSenses, ...ownSenses] : [...ownSenses, ...baseSenses]
  return {
    ...main,
    phonetic: phoneticOf(main.headword, found),
    groups: groupSenses([...senses, ...sensesOf(main)]),
  }
}

/** A form's own senses, and whether those of its base come before them. */
function readAsWritten(own: DictHeadwordEntry | undefined, written: string) {
  if (!own) return { isBaseFirst: true, senses: [] }
  const senses = sensesOf(own)
  const isBaseFirst = senses.length === 0 || !!glossLines(own.entry)[0]?.isNote
  // "The general's" names a person.
  if (/['’]s$|s['’]$/.test(written) && !own.headword.includes("'")) {
    const nouns = senses.filter(({ pos }) => pos === 'n.')
    return { isBaseFirst, senses: [...nouns, ...senses] }
  }
  const isName = own.headword !== written && own.headword.toLowerCase() === written
  if (!isName) return { isBaseFirst, senses }
  // In small letters, "smith" is a craftsman before a surname, and "aids" no disease.
  const common = senses.filter((sense) => !isAboutName(sense, senses[0]!))
  if (common.length === 0) return { isBaseFirst: true, senses }
  const source = { headword: written, entry: own.entry }
  return {
    isBaseFirst,
    senses: [...common, ...senses].map((sense) => ({ ...sense, source, example: {} })),
  }
}

/** 周一 and 英国的 go with the names 星期一 and 英语, but 铁匠 has nothing to do with 史密斯. */
function isAboutName({ text }: Sense, name: Sense): boolean {
  return text.includes('人名') || [...name.text].some((character) => text.includes(character))
}

/** The senses that the form's ending and notes lead to, the likeliest part of speech of each base first. */
function expectedSenses(bases: DictHeadwordEntry[], form: string, notes: GlossLine[]): Sense[] {
  return bases.flatMap((base) => {
    const headword = base.headword.toLowerCase()
    const noted = notes.filter(({ text }) => text.toLowerCase().startsWith(`${headword}的`))
    const expected = new Set([...usualPos(form, headword), ...noted.map(({ pos }) => pos)])
    const senses = sensesOf(base)
    return [...expected].flatMap((pos) => senses.filter((sense) => familyOf(sense.pos) === pos))
  })
}

/** What a form mostly is in a book; nothing for a word that only looks like a form. */
function usualPos(form: string, base: string): string[] {
  // "Ravings" are what raving is, and no parties.
  if (form.endsWith('ings')) return base.endsWith('ing') ? ['n.'] : ['v.']
  if (/[^s]s$/.test(form)) return VERBS_IN_S.has(base) ? ['v.', 'n.'] : ['n.', 'v.']
  if (/(?:ed|ing)$/.test(form) || verbLemma(form) === base) return ['v.']
  return /e(?:r|st)$/.test(form) ? ['adj.'] : []
}

/** An entry's senses without notes. The core sense leads its part of speech and has no group of its own. */
function sensesOf(source: DictHeadwordEntry): Sense[] {
  const { entry } = source
  const groups = groupLines(glossLines(entry).filter(({ isNote }) => !isNote))
  const [core, main] = groups
  if (core?.pos === CORE_POS && main) {
    const [sense = ''] = core.definitions
    // Not the start of another word, as 看 is of 看起来.
    const further = main.definitions.map((text) =>
      `${text}；`.startsWith(`${sense}；`) ? text.slice(sense.length + 1) : text,
    )
    main.definitions = [sense, ...further.filter(Boolean)]
    groups.shift()
  }
  const examples = Array.isArray(entry.x) ? entry.x : []
  return groups.flatMap(({ pos, posLabel, definitions }, i) => {
    const ofPos = examples.filter((example) => (example.pos ? example.pos === pos : i === 0))
    return definitions.map((text, at) => ({
      pos,
      posLabel,
      text,
      example: ofPos[at] ?? {},
      source,
    }))
  })
}

/** Leaves out what an earlier sense has said. */
function groupSenses(senses: Sense[]): SenseCandidateGroup[] {
  const groups = new Map<string, SenseCandidateGroup & { parts: Set<string> }>()
  for (const { pos, posLabel, text, example } of senses) {
    const group = groups.get(pos) ?? {
      pos,
      posLabel,
      definitions: [],
      examples: [],
      parts: new Set(),
    }
    groups.set(pos, group)
    const parts = splitDefinitionParts(text)
    if (parts.every((part) => group.parts.has(part))) continue
    for (const part of parts) group.parts.add(part)
    group.definitions.push(text)
    group.examples.push(example)
  }
  return Array.from(groups.values(), ({ parts, ...group }) => group)
}

function isVerbSense({ pos }: Sense): boolean {
  return /^v[it]?\.$/.test(pos)
}

function familyOf(pos: string): string {
  return POS_FAMILIES.get(pos) ?? pos
}
