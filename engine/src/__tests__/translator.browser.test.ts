/*
 * Switches a Translator through its modes on real markup and reads what the browser then displays.
 * Text goes out through page.hostBridge, replaced here by a mock, and comes back as the
 * translation. One translator serves all the tests, so its translations and the bridge are cleared
 * after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Translator } from '../translator'
import { page } from '../view/pageGlobals'

/**
 * The inline display style makes hiding the source harder, and it must come back unchanged when
 * the translations are cleared.
 */
const SOURCE = 'The <b style="display: inline-block;">white</b> whale'
const translator = new Translator()

afterEach(() => {
  translator.clearTranslations()
  page.hostBridge = undefined
})

function show(markup: string): HTMLElement {
  document.body.innerHTML = markup
  translator.observeDocument(document)
  return document.querySelector('p')!
}

function visible(block: HTMLElement): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden must not count.
  return block.innerText
}

test('a block is shown in its own words, in translation or in both', async () => {
  const callHandler = vi.fn(async (_name: string, text?: unknown) => `译：${text}`)
  page.hostBridge = { callHandler }
  const block = show(`<div><p>${SOURCE}</p><pre>code</pre></div>`)

  await translator.setTranslationMode('bilingual')
  expect(visible(block).split('\n')).toEqual(['The white whale', '译：The white whale'])
  await translator.setTranslationMode('translation-only')
  expect(visible(block)).toBe('译：The white whale')
  await translator.setTranslationMode('off')
  expect(visible(block)).toBe('The white whale')
  // Three mode changes cost one request: the answer is reused, and the 'pre' beside the paragraph
  // is not sent.
  expect(callHandler).toHaveBeenCalledTimes(1)

  translator.clearTranslations()
  expect(block.innerHTML).toBe(SOURCE)
})

test('a failure is shown and asked for again', async () => {
  // A null answer counts as a failure; the second request succeeds.
  const callHandler = vi.fn().mockResolvedValueOnce(null).mockResolvedValue('白鲸')
  page.hostBridge = { callHandler }
  const block = show(`<p>${SOURCE}</p>`)
  await translator.setTranslationMode('translation-only')
  expect(visible(block)).toBe('Translation failed: The white whale')
  // Leaving the mode and entering it again is what triggers the new request.
  await translator.setTranslationMode('off')
  await translator.setTranslationMode('translation-only')
  expect(callHandler).toHaveBeenLastCalledWith('translateText', 'The white whale')
  expect(visible(block)).toBe('白鲸')
})
