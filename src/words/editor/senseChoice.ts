import { normalizeSentence, POS_OPTIONS } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { isRecord, parseJson, textOrEmpty } from '../../utils/json'
import { type CardifyDraft, type ChosenSense, type DraftSense, isEmptyDraft } from './cardifyDrafts'

export interface BasketItem extends DraftSense {
  /** Unique within one editor, and never stored. */
  key: string
}

/** A draft while it is being edited. */
export type SenseChoice = CardifyDraft<BasketItem>

export type SenseExamples = Partial<Pick<ChosenSense, 'exampleEn' | 'exampleZh'>>

interface ChoiceOrigins {
  draft: CardifyDraft | null
  /** The senses of the last card made for the same word. */
  carriedItems: ChosenSense[] | null
  flatDefs: BasketItem[]
  nextCustomKey: () => string
}

/** The dictionary's senses of a word; without any, those stored when it was saved. */
export function definitionsOfStagedWord(
  { definition }: { definition?: string },
  candidates?: SenseCandidateGroup[],
): SenseCandidateGroup[] {
  if (candidates?.length) return candidates
  const stored = parseJson(definition)
  const groups = new Map<string, SenseCandidateGroup>()
  for (const sense of Array.isArray(stored) ? stored : []) {
    if (!isRecord(sense) || typeof sense.text !== 'string') continue
    const pos = textOrEmpty(sense.pos)
    const posLabel = POS_OPTIONS.find(({ value }) => value === pos)?.label ?? pos
    if (!groups.has(pos)) groups.set(pos, { pos, posLabel, definitions: [], examples: [] })
    groups.get(pos)!.definitions.push(sense.text)
  }
  return [...groups.values()]
}

/** The senses of all groups in one list, each with the example at its own position. */
export function flattenSenses(groups: SenseCandidateGroup[]): BasketItem[] {
  return groups
    .flatMap(({ pos, definitions, examples }) =>
      definitions.map((text, at) => {
        const { en = '', zh = '' } = examples[at] ?? {}
        return { pos, text, exampleEn: en, exampleZh: zh, custom: false }
      }),
    )
    .map((sense, at) => ({ ...sense, key: `dict:${at}` }))
}

/** Takes up an earlier choice. A sense that the dictionary no longer has becomes an own one. */
export function buildCardifyState({
  draft,
  carriedItems,
  flatDefs,
  nextCustomKey,
}: ChoiceOrigins): SenseChoice {
  const customItems: BasketItem[] = []
  function addCustom(sense: ChosenSense): BasketItem {
    const item = { ...sense, key: nextCustomKey(), custom: true }
    customItems.push(item)
    return item
  }
  function findOwn(sense: ChosenSense): BasketItem {
    const known = customItems.find(({ pos, text }) => pos === sense.pos && text === sense.text)
    return known ?? addCustom(sense)
  }
  function findInDictionary(sense: ChosenSense): BasketItem {
    const wanted = normalizeSentence(sense.text)
    const known = flatDefs.find(
      ({ pos, text }) => pos === sense.pos && normalizeSentence(text) === wanted,
    )
    if (!known) return addCustom(sense)
    return { ...known, exampleEn: sense.exampleEn, exampleZh: sense.exampleZh }
  }

  if (!draft || isEmptyDraft(draft)) {
    const basket = eachOnce((carriedItems ?? []).map(findInDictionary))
    return { basket, customItems, customPos: '', customText: '' }
  }
  draft.customItems.forEach(addCustom)
  const basket = draft.basket.map((sense) =>
    sense.custom ? findOwn(sense) : findInDictionary(sense),
  )
  return { ...draft, basket: eachOnce(basket), customItems }
}

export function withoutSense(items: BasketItem[], key: string): BasketItem[] {
  return items.filter((item) => item.key !== key)
}

/** An own sense keeps its examples while it is not chosen. */
export function withExamples(
  choice: SenseChoice,
  key: string,
  examples: SenseExamples,
): SenseChoice {
  const edit = (item: BasketItem) => (item.key === key ? { ...item, ...examples } : item)
  return { ...choice, basket: choice.basket.map(edit), customItems: choice.customItems.map(edit) }
}

/** Turns the typed text into a chosen sense; its part of speech stays for the next one. */
export function withTypedSense(choice: SenseChoice, key: string): SenseChoice {
  const { basket, customItems, customPos, customText } = choice
  const text = customText.trim()
  if (!text) return choice
  const item = { key, pos: customPos, text, exampleEn: '', exampleZh: '', custom: true }
  return {
    basket: [...basket, item],
    customItems: [...customItems, item],
    customPos,
    customText: '',
  }
}

/** Two remembered senses can lead to the same one. */
function eachOnce(items: BasketItem[]): BasketItem[] {
  return items.filter(({ key }, at) => items.findIndex((other) => other.key === key) === at)
}
