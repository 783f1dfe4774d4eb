/*
 * Keeps the settings of a reading screen in a store of its own and gives them to React together
 * with their setters. It starts from the defaults and the mirrored theme, then replaces them with
 * what the database holds. Each setter bounds the value, shows it and then writes it.
 */
import { useEffect, useMemo, useState } from 'react'
import { createStore, type Store } from '../../utils/store'
import { useStore } from '../../utils/useStore'
import {
  acceptReaderSetting,
  initialReaderSettings,
  loadReaderSettings,
  READER_SETTING_NAMES,
  type ReaderSettingName,
  type ReaderSettingValues,
  saveReaderSetting,
} from './readerSettings'

/** `setFontSize`, `setTheme` and so on: each shows the value at once and resolves when it is stored. */
type Setters = {
  /**
   * The remembered spacing is left out because `setWordwiseGloss` manages it.
   */
  [Name in Exclude<ReaderSettingName, 'spacingBeforeWordwise'> as `set${Capitalize<Name>}`]: (
    value: ReaderSettingValues[Name],
  ) => Promise<void>
}

type SettingsState = ReaderSettingValues & { isLoading: boolean }

export type ReaderSettings = SettingsState & Setters

/** Glosses stand between the lines and need the room. */
export const WORDWISE_MIN_SPACING = 1.8

/** The preferences of one reading screen. The setters keep their identity. */
export function useReaderSettings(): ReaderSettings {
  const [store] = useState(() => createStore({ ...initialReaderSettings(), isLoading: true }))
  const [setters] = useState(() => createSetters(store))
  useEffect(() => {
    loadReaderSettings()
      .catch((error) => {
        console.error('[ReaderSettings] Failed to load:', error)
        // If loading fails, the values already shown stay, and `isLoading` still ends.
        return store.get()
      })
      .then((values) => store.set({ ...values, isLoading: false }))
  }, [store])
  const state = useStore(store)
  return useMemo(() => ({ ...state, ...setters }), [state, setters])
}

function createSetters(store: Store<SettingsState>): Setters {
  // The store changes before the write begins, so a setter called right afterwards sees the new
  // value.
  function set<Name extends ReaderSettingName>(name: Name, value: ReaderSettingValues[Name]) {
    const accepted = acceptReaderSetting(name, value)
    store.set({ ...store.get(), [name]: accepted })
    return saveReaderSetting(name, accepted)
  }

  async function setWordwiseGloss(on: boolean): Promise<void> {
    // Both are read before the first `set`, since the calls below change them.
    const { spacing, spacingBeforeWordwise } = store.get()
    const writes = [set('wordwiseGloss', on)]
    // A spacing of 1.4 is remembered and raised to 1.8. One of 2 has room enough, so nothing is
    // remembered and switching off leaves it alone.
    if (on && spacing < WORDWISE_MIN_SPACING) {
      writes.push(set('spacingBeforeWordwise', spacing), set('spacing', WORDWISE_MIN_SPACING))
    } else if (!on && spacingBeforeWordwise !== null) {
      writes.push(set('spacingBeforeWordwise', null), set('spacing', spacingBeforeWordwise))
    }
    await Promise.all(writes)
  }

  const plain = READER_SETTING_NAMES.map((name) => [
    `set${name.charAt(0).toUpperCase()}${name.slice(1)}`,
    (value: never) => set(name, value),
  ])
  // The two special setters come after the plain ones, whose versions they replace.
  return {
    ...Object.fromEntries(plain),
    setWordwiseGloss,
    // With glosses on, 1.3 becomes 1.8; the remembered spacing is not touched.
    setSpacing: (spacing: number) =>
      set('spacing', store.get().wordwiseGloss ? Math.max(spacing, WORDWISE_MIN_SPACING) : spacing),
  }
}
