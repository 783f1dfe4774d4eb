/*
 * Cancels a lookup right after it starts, with the native bridge mocked as present, and checks
 * that it fails with `ABORTED` and that the page's own `fetch` is not called as a fallback.
 */
import { expect, test, vi } from 'vitest'
import { nativeBridge } from '../../../platform/nativeBridge'
import { streamAiParse } from '../aiParseStream'

test('in the phone app, a cancelled request is not sent again', async () => {
  vi.spyOn(nativeBridge, 'isNative').mockReturnValue(true)
  const pageFetch = vi.spyOn(window, 'fetch')
  const request = { lemma: 'run', inflection: null, sentence: 'They run home.', snapshot: null }
  const lookup = new AbortController()
  const answer = streamAiParse(request, {}, lookup.signal)
  lookup.abort()
  await expect(answer).rejects.toMatchObject({ code: 'ABORTED' })
  expect(pageFetch).not.toHaveBeenCalled()
})
