/*
 * Mounts the hook behind a single button that shows the kind of view and, when clicked, looks up
 * or retries. The first lookup is made to fail, and a retry must then reach a result.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { lookupWord } from '../../dictionaryClient'
import { useDictionarySearch } from '../useDictionarySearch'

// With `spy`, the real functions still run unless a test overrides them.
vi.mock('../../dictionaryClient', { spy: true })

function Search() {
  const { view, lookUp, retry } = useDictionarySearch()
  return (
    <button type="button" onClick={() => (view.kind === 'failed' ? retry() : lookUp('apple'))}>
      {view.kind}
    </button>
  )
}

test('a word that could not be looked up is not called missing, and can be tried again', async () => {
  const lost = { primary: null, allEntries: [], pronByHeadword: {} }
  // Holds for one call, so the retry gets the real lookup.
  vi.mocked(lookupWord).mockResolvedValueOnce({ ...lost, failed: true })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(<Search />)
  const button = page.getByRole('button')
  // The click on 'idle' looks up, the one on 'failed' retries; the long wait covers the loading of
  // the dictionary.
  for (const kind of ['idle', 'failed']) {
    await expect.element(button, { timeout: 60_000 }).toHaveTextContent(kind)
    await button.click()
  }
  await expect.element(button).toHaveTextContent('result')
})
