import type { Commands, MarkTheme } from '../protocol'
import { setRootAttribute } from '../shared/chapterRoot'
import { collectTierTargets } from './chapterDocuments'
import { cancelGlossPaint } from './glosses'
import { glossing } from './glossState'
import { rememberTheme } from './tiers/gate'
import { ensureTierMarks } from './tiers/painting'
import { resetTierPatchState } from './tiers/patches'
import { tiers } from './tiers/state'
import { settleTierGates } from './tiers/waiting'
import { addTierWords } from './tiers/words'
import { WORD_MARK_STYLE_ID } from './wordMarks'

export { applyTierVariants } from './tiers/variants'

export function applyTierColors(data: Commands['markTierColors']): void {
  const { words, theme, mask, simple } = Array.isArray(data) ? { words: data } : data
  if (!words?.length) {
    console.debug('[TC] no words to apply, returning')
    return
  }
  const added = addTierWords(words)
  if (added.length) {
    tiers.version += 1
    glossing.revision += 1
    // The new words may explain more of them.
    tiers.askedWords.clear()
  }
  setGate(mask, simple)
  tiers.active = true
  tiers.theme = undefined
  if (theme) rememberTheme(theme)
  console.debug(`[TC] ${added.length} words added, ${tiers.table.size} in table ${tiers.version}`)
  ensureTierMarks()
}

/** Chooses which tiers show, without a new table; returns false when there is no table yet. */
export function setTierGate({ mask, simple, theme }: Commands['setTierGate']): boolean {
  if (!tiers.table.size) {
    console.debug('[TC] setTierGate ignored: no table in iframe')
    return false
  }
  setGate(mask, simple)
  if (theme) rememberTheme(theme)
  tiers.active = tiers.gate.mask !== 0
  ensureTierMarks({ gateOnly: !tiers.active })
  return true
}

export function setTierTheme(theme: MarkTheme): void {
  if (!theme) return
  rememberTheme(theme)
  if (tiers.active && tiers.table.size) ensureTierMarks()
  else spreadThemeToWordMarkDocs(theme)
}

/** Hides all colours. The wrapped words and the table stay, so that they can come back at once. */
export function clearTierColors(): void {
  tiers.active = false
  glossing.wanted = false
  cancelGlossPaint()
  tiers.expected = false
  tiers.openQuestions = 0
  tiers.gate = { mask: 0, simple: false }
  tiers.generation += 1
  tiers.askedWords.clear()
  tiers.unknownWords = new WeakMap()
  resetTierPatchState()
  ensureTierMarks({ gateOnly: true })
  settleTierGates()
}

export function setTierIntent(isExpected: boolean): void {
  tiers.expected = isExpected
  if (!isExpected) settleTierGates()
  console.debug(`[TC] tier intent: ${isExpected ? 'on' : 'off'}`)
}

function setGate(mask: unknown, simple: unknown): void {
  if (typeof mask === 'number' && mask !== tiers.gate.mask) {
    tiers.gate.mask = mask
    // Only words that show a colour have glosses.
    glossing.revision += 1
  }
  if (typeof simple === 'boolean') tiers.gate.simple = simple
}

/** The marks of staged words follow the page's colours even when no tier shows. */
function spreadThemeToWordMarkDocs(theme: MarkTheme): void {
  for (const doc of collectTierTargets().documents) {
    if (doc !== document && doc.getElementById(WORD_MARK_STYLE_ID)) {
      setRootAttribute(doc, 'data-theme', theme)
    }
  }
}
