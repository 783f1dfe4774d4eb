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
import { type ExpectedPos, INFINITIVE, PEOPLE, posInSentence } from './posInSentence'
import type { DictEntry, DictHeadwordEntry, ExampleItem, FoundEntries } from './worker/protocol'

/** What a word means as it stands in a text or in a list. */
export interface WordMeaning {
  /** The word that a card teaches: "call" for "called", but "spectacles" for itself. */
  headword: string
  phonetic: string
  /** The headword's own, for what it says beside its senses. */
  entry: DictEntry
  /** They begin with what the word as written mostly means in books; the headword's others follow. */
  groups: SenseCandidateGroup[]
  /** Only what the word as written can mean: "stables" are never 稳定的. */
  formGroups: SenseCandidateGroup[]
}

interface Sense extends Omit<PosGroup, 'definitions'> {
  text: string
  example: ExampleItem
  source: DictHeadwordEntry
}

/** Their form in -s is mostly "he makes"; that of every other word is a plural first. */
const VERBS_IN_S = new Set(
  `abandon affect amount assent avail be bear beat begin bend bite blame boast break build burn
  buzz call care carry cast catch climb close come concentrate control cost count cover crawl
  credit cut deal die disgust display dive divide do drag draw drive embrace employ escape
  express fall feed feel fight fill find finish flow gasp gaze get give glare glide glitter
  glow go grasp hate have heave help hide hit hold hunt hurry hurt incline jump keep kick kill
  know lack last laugh lead lick lie lift live look love lull make march mean meet mention miss
  mistrust mix move mumble need neglect nod offer ooze open overflow pass pay peck permit pick
  play plunge present produce progress pull push put raise reach rear rebound refuse regard
  reign repeat repose resolve rest resume return ride rise rob roll rumble run rush savour say
  scare see seem shake shoot show sink sit slant sleep slide slip smell smoke snap spin split
  spread stand start stay stir stoop stop stray stretch strike suck suit suspect sway sweep
  swim swing take talk tell think throw toss tread treat trot trust try turn twist use wait
  want wax weave whirl win worship wrap yield`.split(/\s+/),
)

/** "They go no longer": other comparatives mostly stand before a noun. */
const ADVERBS_IN_ER = new Set(['longer', 'nearer', 'closer', 'faster', 'earlier'])

/** "The Germans" are people, and no language; "the Finns" are no Mr Finn. */
const ONLY_SINGULAR = /^[^；]*[语文]$|（人名）$/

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
 * in "v. think的过去式". The sentence in which a word stands can put another part of speech first.
 */
export function wordMeaning(
  written: string,
  found: FoundEntries & SoundedEntries,
  sentence = '',
): WordMeaning | null {
  const { form = written.toLowerCase(), allEntries } = found
  // The second one is "polish" beside "Polish".
  const [own, other] = allEntries.filter(({ headword }) => headword.toLowerCase() === form)
  const ownLines = own ? glossLines(own.entry) : []
  const notes = ownLines.filter(({ isNote }) => isNote)
  const ownSenses = own ? sensesAsWritten(own, written) : []
  const [first] = ownSenses

  const bases = basesOf(form, first, notes, allEntries)
  // Names have no such forms: "Marching" comes from "march".
  const spelling = /(?:ed|ing)$/.test(form) ? form : written
  const baseSenses = bases.flatMap((base) => expectedSenses(form, base, spelling))

  // "Aids" in small letters is no disease.
  const isOtherName = written === written.toLowerCase() && first?.source.headword !== form
  const isBaseFirst = !first || isOtherName || ownLines[0]?.isNote
  const usualSenses = isBaseFirst ? [...baseSenses, ...ownSenses] : [...ownSenses, ...baseSenses]
  const lead = leadingSense(form, usualSenses, posInSentence(written, sentence))
  const base =
    lead && ownSenses.includes(lead) ? baseOfMereForm(form, lead, notes, baseSenses) : undefined
  const main = base ?? lead?.source ?? bases[0] ?? own
  if (!main) return null
  const distanceFromLead = (sense: Sense) => {
    if (sense === lead) return 0
    if (sense.pos !== lead?.pos) return 3
    return sense.source.headword === lead.source.headword ? 1 : 2
  }
  const senses = usualSenses.toSorted((a, b) => distanceFromLead(a) - distanceFromLead(b))
  const furtherSenses = bases
    .filter(({ entry }) => entry === main.entry)
    .flatMap((entry) => sensesAsWritten(entry, spelling))
  // A sentence about shoes can begin with "Polish".
  if (other && own?.headword !== form) furtherSenses.push(...sensesAsWritten(other, written))
  const groups = groupSenses([...senses, ...furtherSenses])
  return {
    ...main,
    phonetic: phoneticOf(main.headword, found),
    groups,
    formGroups: senses.length > 0 ? groupSenses(senses) : groups,
  }
}

/** The first sense, or in a sentence the first one that fits there. */
function leadingSense(
  form: string,
  [first, ...others]: Sense[],
  expected: ExpectedPos,
): Sense | undefined {
  if (!first) return undefined
  // "The little", "I like", but not "the then": of other words, the neighbours tell less.
  const isTold =
    /^(?:v[it]?|n|adj|abbr)\.$/.test(first.pos) ||
    form === 'mine' ||
    (first.pos === 'prep.' && expected[0]?.includes('v.'))
  if (!isTold) return first
  for (const choice of expected) {
    const fitting = [first, ...others].filter(
      ({ pos, text }) => choice.includes(pos) && !(expected === PEOPLE && ONLY_SINGULAR.test(text)),
    )
    const [usual] = fitting
    if (!usual) continue
    if (!choice.includes('v.') || !isVerb(form)) return usual
    // "He ground" is of "grind", but "to ground" isn't.
    const isOwn = expected === INFINITIVE
    return fitting.find(({ source }) => (source.headword === form) === isOwn) ?? usual
  }
  return first
}

/** The words that the form belongs to; those that the notes of its own entry name come first. */
function basesOf(
  form: string,
  first: Sense | undefined,
  notes: GlossLine[],
  entries: DictHeadwordEntry[],
): DictHeadwordEntry[] {
  // Without a note, "species" and "evening" only look like forms; rare participles lack one too.
  const isParticiple = /(?:ed|ing)$/.test(form) && /^(?:adj|v[it]?)\./.test(first?.pos ?? '')
  if (first && notes.length === 0 && !isParticiple) return []
  const isNamed = ({ headword }: DictHeadwordEntry) =>
    notes.some(({ text }) => text.startsWith(`${headword.toLowerCase()}的`))
  return entries
    .filter(({ headword }) => headword.toLowerCase() !== form)
    .sort((a, b) => Number(isNamed(b)) - Number(isNamed(a)))
}

/**
 * "Called" and "wives" are no words of their own: their entries only say with which of its senses the
 * base begins there.
 */
function baseOfMereForm(form: string, first: Sense, notes: GlossLine[], baseSenses: Sense[]) {
  const isOwnWord = /^v[it]?\.$/.test(first.pos) ? isVerb(form) : !/(?:men|ves)$/.test(form)
  if (isOwnWord) return undefined
  const alike = baseSenses.filter(({ pos }) => familyOf(pos) === familyOf(first.pos))
  const same = alike.find(({ text }) => text === first.text)
  return (same ?? (notes.length > 0 ? alike[0] : undefined))?.source
}

/** An entry's senses, those first that the word has in this spelling. */
function sensesAsWritten(found: DictHeadwordEntry, written: string): Sense[] {
  const senses = sensesOf(found)
  const small = found.headword.toLowerCase()
  // "The general's" names a person.
  if (/['’]s$|s['’]$/.test(written) && !small.includes("'")) {
    return [...senses.filter(({ pos }) => pos === 'n.'), ...senses]
  }
  if (found.headword === small || written !== written.toLowerCase()) return senses
  // In small letters, "smith" is a craftsman before a surname.
  const common = senses.filter((sense) => !isAboutName(sense, senses[0]!))
  if (common.length === 0) return senses
  const source = { headword: small, entry: found.entry }
  return [...common, ...senses].map((sense) => ({ ...sense, source }))
}

/** 周一 and 英国的 go with the names 星期一 and 英语, but 铁匠 has nothing to do with 史密斯. */
function isAboutName({ text, pos, source }: Sense, name: Sense): boolean {
  // An abbreviation is often typed small, but a "good 'un" is no part of the UN.
  if (/^\p{Lu}{2}/u.test(source.headword)) return pos === name.pos
  return text.includes('人名') || [...name.text].some((character) => text.includes(character))
}

/** The senses of a base that a form's ending leads to, the likeliest part of speech first. */
function expectedSenses(form: string, base: DictHeadwordEntry, spelling: string): Sense[] {
  const isPlural = form.endsWith('s') && base.headword !== base.headword.toLowerCase()
  const senses = sensesAsWritten(base, spelling).filter(
    ({ text }) => !isPlural || !ONLY_SINGULAR.test(text),
  )
  return usualPos(form, base.headword.toLowerCase()).flatMap((usual) =>
    senses.filter(({ pos }) => pos === usual || familyOf(pos) === usual),
  )
}

/** What a form mostly is in a book. */
function usualPos(form: string, base: string): string[] {
  // "Ravings" are what raving is, and no parties; "swings" are no such form.
  const [, gerund, ending] = /^(.+ing)(s|ly)$/.exec(form) ?? []
  if (gerund && verbLemma(gerund) !== gerund) {
    if (base !== gerund) return ['v.']
    return ending === 's' ? ['n.'] : ['adj.']
  }
  if (form.endsWith('s')) return VERBS_IN_S.has(base) ? ['v.', 'n.'] : ['n.', 'v.']
  if (/(?:ed|ing)$/.test(form) || verbLemma(form) === base) return ['v.']
  if (ADVERBS_IN_ER.has(form)) return ['adv.', 'adj.']
  return /(?:er|est|ly)$/.test(form) ? ['adj.'] : ['n.']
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

function familyOf(pos: string): string {
  return POS_FAMILIES.get(pos) ?? pos
}
