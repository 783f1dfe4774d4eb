import { getSetting } from '../db/settings'

/** How a look-up in a book behaves; chosen on the reading settings page. */
export interface LookupPreferences {
  /** Where a word's earlier sentences come from. */
  exampleScope: 'all' | 'book'
  placement: 'avoid' | 'center'
  autoSpeak: boolean
}

export const LOOKUP_PREFERENCE_KEYS: Record<keyof LookupPreferences, string> = {
  exampleScope: 'lookup_example_scope',
  placement: 'epub_lookup_panel_placement',
  autoSpeak: 'epub_lookup_auto_speak',
}

export async function loadLookupPreferences(): Promise<LookupPreferences> {
  const [scope, placement, autoSpeak] = await Promise.all([
    getSetting(LOOKUP_PREFERENCE_KEYS.exampleScope),
    getSetting(LOOKUP_PREFERENCE_KEYS.placement),
    getSetting(LOOKUP_PREFERENCE_KEYS.autoSpeak),
  ])
  return {
    exampleScope: scope === 'book' ? 'book' : 'all',
    placement: placement === 'center' ? 'center' : 'avoid',
    autoSpeak: (autoSpeak ?? 'true') === 'true',
  }
}
