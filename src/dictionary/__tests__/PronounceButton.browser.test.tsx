/*
 * Checks with two buttons on the one shared player that a load starts once, keeps its taps to
 * itself and is stopped only when its own button goes.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { PronounceButton } from '../PronounceButton'
import { getPronunciationState } from '../pronunciationPlayer'

afterEach(() => vi.unstubAllGlobals())

test('a load ignores further taps and ends only with the button that started it', async () => {
  // A download that never settles holds the player in its loading state for the whole test.
  const download = vi.fn(() => new Promise(() => {}))
  vi.stubGlobal('fetch', download)
  const tapBelow = vi.fn()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // The word is the key, so leaving one out removes that button and keeps the other. flushSync has
  // the change done before the next line checks the state.
  const show = (...words: string[]) => {
    const buttons = words.map((word) => <PronounceButton key={word} word={word} />)
    flushSync(() =>
      root.render(
        <div role="toolbar" onClick={tapBelow} onKeyDown={tapBelow}>
          {buttons}
        </div>,
      ),
    )
  }

  show('apple', 'pear')
  await page.getByRole('button', { name: '朗读单词' }).first().click()
  // The last button is the one for "pear". It shows the loading state too, and a tap on it must
  // not start a second download.
  await page.getByRole('button', { name: '正在准备发音' }).last().click()
  await expect.element(page.getByRole('status').first()).toBeInTheDocument()
  await expect.poll(() => download.mock.calls.length).toBe(1)
  expect(tapBelow).not.toHaveBeenCalled()

  // The load belongs to the "apple" button, so removing "pear" leaves it running.
  show('apple')
  expect(getPronunciationState().state).toBe('loading')
  root.unmount()
  expect(getPronunciationState().state).toBe('idle')
})
