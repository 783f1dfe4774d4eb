/*
 * Checks how stored text becomes a panel config: odd fields are repaired one by one, while
 * unusable text is refused as a whole.
 */
import { expect, test } from 'vitest'
import { parseLookupPanelConfig } from '../lookupPanelConfig'

// Only a real `false` switches a field off, so the string 'false' leaves `aiVisible` on.
test.each([
  [{ aiVisible: 'false' }, { aiVisible: true, autoAi: true, defaultTab: 'dict', aiHidden: [] }],
  [
    { dictVisible: false, aiVisible: false, grammarVisible: false },
    { dictVisible: true, defaultTab: 'dict' },
  ],
  [{ defaultTab: 'grammar', grammarVisible: false, dictVisible: false }, { defaultTab: 'ai' }],
  [
    { aiOrder: ['translation', 'bogus', 'translation'] },
    { aiOrder: ['translation', 'meaning', 'wordSense', 'phraseItems', 'selectionPhrases'] },
  ],
])('stored %j', (stored, expected) => {
  expect(parseLookupPanelConfig(JSON.stringify({ v: 1, ...stored }))).toMatchObject(expected)
})

// Another version, an array, broken JSON and empty text.
test.each(['{"v":2}', '[]', '{"v":', ''])('stored text "%s" is not used', (text) => {
  expect(parseLookupPanelConfig(text)).toBeNull()
})
