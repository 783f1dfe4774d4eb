/*
 * Defines the lookup panel's config, and reads, repairs and writes it as JSON in the settings.
 * Everything passes through `normalizeLookupPanelConfig`, on the way in and on the way out, so
 * callers get a complete config whatever was stored. The last functions derive a summary line and
 * the AI's tasks from it.
 */
import type { AiLeg } from '../../../ai/aiService'
import { readSetting, writeSetting } from '../../../db/database'
import { SETTINGS } from '../../../db/settingKeys'
import { parseJsonRecord } from '../../../utils/json'
import { factLine } from '../../../utils/text/factLine'

/**
 * The order here is also the default order of `aiOrder`.
 */
const LOOKUP_AI_SECTION_IDS = [
  'meaning',
  'wordSense',
  'phraseItems',
  'translation',
  'selectionPhrases',
] as const
type LookupAiSectionId = (typeof LOOKUP_AI_SECTION_IDS)[number]

const TABS = ['dict', 'ai', 'grammar'] as const

/**
 * What the lookup panel shows. Only `aiVisible`, `grammarVisible` and `autoAi` are acted on; the
 * other fields belong to the stored format and are kept well-formed.
 */
export interface LookupPanelConfig {
  v: 1
  dictVisible: boolean
  aiVisible: boolean
  grammarVisible: boolean
  defaultTab: (typeof TABS)[number]
  aiOrder: LookupAiSectionId[]
  aiHidden: LookupAiSectionId[]
  /** Whether the AI explanation is requested as soon as a word is looked up. */
  autoAi: boolean
}

/**
 * Runs while the module loads, so it must stay below the two lists that normalizing reads.
 */
export const DEFAULT_LOOKUP_PANEL_CONFIG: LookupPanelConfig = normalizeLookupPanelConfig()

export function normalizeLookupPanelConfig(
  input?: { [Field in keyof LookupPanelConfig]?: unknown } | null,
): LookupPanelConfig {
  // Anything but `false` counts as on, including a missing field or one of the wrong type.
  const aiVisible = input?.aiVisible !== false
  const grammarVisible = input?.grammarVisible !== false
  // The dictionary cannot be hidden along with both others. At least one tab is therefore shown,
  // which `shownTabs[0]!` relies on.
  const dictVisible = input?.dictVisible !== false || !(aiVisible || grammarVisible)
  const isShown = { dict: dictVisible, ai: aiVisible, grammar: grammarVisible }
  const shownTabs = TABS.filter((tab) => isShown[tab])
  // A default tab that is hidden or unknown gives way to the first one shown. In `aiOrder` the
  // stored ids come first and the absent ones follow: ['wordSense', 'wordSense'] becomes
  // wordSense, meaning, phraseItems, translation, selectionPhrases.
  return {
    v: 1,
    dictVisible,
    aiVisible,
    grammarVisible,
    defaultTab: shownTabs.find((tab) => tab === input?.defaultTab) ?? shownTabs[0]!,
    aiOrder: [...new Set([...sectionIds(input?.aiOrder), ...LOOKUP_AI_SECTION_IDS])],
    aiHidden: [...new Set(sectionIds(input?.aiHidden))],
    autoAi: input?.autoAi !== false,
  }
}

/** Null for a stored text that cannot be used. */
export function parseLookupPanelConfig(text: string | null | undefined): LookupPanelConfig | null {
  const stored = parseJsonRecord(text)
  return stored?.v === 1 ? normalizeLookupPanelConfig(stored) : null
}

export function defaultLookupPanelConfig(legacyEngine?: string | null): LookupPanelConfig {
  return normalizeLookupPanelConfig({ defaultTab: legacyEngine === 'ai' ? 'ai' : 'dict' })
}

export function serializeLookupPanelConfig(config: LookupPanelConfig): string {
  return JSON.stringify(normalizeLookupPanelConfig(config))
}

export async function loadLookupPanelConfig(): Promise<LookupPanelConfig> {
  const [stored, engine] = await Promise.all([
    readSetting(SETTINGS.lookupPanelConfig),
    readSetting(SETTINGS.formerLookupEngine),
  ])
  // The former engine setting counts only when no usable config is stored, and then it merely
  // picks the default tab.
  return parseLookupPanelConfig(stored) ?? defaultLookupPanelConfig(engine)
}

export function saveLookupPanelConfig(config: LookupPanelConfig): Promise<void> {
  return writeSetting(SETTINGS.lookupPanelConfig, serializeLookupPanelConfig(config))
}

/** One line for the row that leads to the switches. */
export function describeLookupPanelConfig({
  aiVisible,
  grammarVisible,
  autoAi,
}: LookupPanelConfig): string {
  const parts = [aiVisible && 'AI 解释', grammarVisible && '语法', autoAi && '自动']
  return factLine(...parts) || '仅词典'
}

/** What the AI is asked about a selection. */
export function aiLegsForSelection(
  { aiVisible }: LookupPanelConfig,
  sentenceLike: boolean,
  multiWord: boolean,
): AiLeg[] {
  if (!aiVisible) return []
  // A sentence or several words are only translated; a single word is also analysed as a word.
  return sentenceLike || multiWord ? ['translate'] : ['word', 'translate']
}

function sectionIds(value: unknown): LookupAiSectionId[] {
  // Unknown ids are dropped and duplicates kept; the caller removes those with a `Set`.
  return Array.isArray(value) ? value.filter(isLookupAiSectionId) : []
}

function isLookupAiSectionId(value: unknown): value is LookupAiSectionId {
  return LOOKUP_AI_SECTION_IDS.some((id) => id === value)
}
