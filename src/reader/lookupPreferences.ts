import { SETTINGS, type Setting } from '../db/settingKeys'
import { readSetting } from '../db/settings'

/** How a look-up in a book behaves; chosen on the reading settings page. */
export interface LookupPreferences {
  /** Where a word's earlier sentences come from. */
  exampleScope: 'all' | 'book'
  placement: 'avoid' | 'center'
  autoSpeak: boolean
}

export const LOOKUP_PREFERENCES: {
  [Name in keyof LookupPreferences]: Setting<LookupPreferences[Name]>
} = {
  exampleScope: SETTINGS.lookupExampleScope,
  placement: SETTINGS.lookupPanelPlacement,
  autoSpeak: SETTINGS.lookupAutoSpeak,
}

export async function loadLookupPreferences(): Promise<LookupPreferences> {
  const [exampleScope, placement, autoSpeak] = await Promise.all([
    readSetting(LOOKUP_PREFERENCES.exampleScope),
    readSetting(LOOKUP_PREFERENCES.placement),
    readSetting(LOOKUP_PREFERENCES.autoSpeak),
  ])
  return { exampleScope, placement, autoSpeak }
}
