/*
 * Runs the lookup hooks and `LookupPanel` together in a real browser page. `Lookup` passes a word
 * through the dictionary hook and the analysis hook into the panel, and `lookUp` renders it into a
 * root that `beforeEach` creates afresh. The tests wait for text on the screen, press buttons by
 * name, and read the sent requests from a spy on `window.fetch`. Answers can be held back to fix
 * the order in which the dictionary and the AI reply.
 */
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { MODEL_TROUBLE } from '../../../../server/ai/modelTrouble'
import { TEST_ACCOUNTS } from '../../../../server/testAccounts'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import { resetAiFailures } from '../../../ai/parse/aiCooldown'
import { isMultiWord } from '../../../ai/parse/selectionKind'
import { type Book, db } from '../../../db/database'
import { clearSession, saveSession } from '../../../platform/account/session'
import '../../../ui/styles/index.css'
import { ensureDictReady, lookupWord } from '../../../dictionary/dictionaryClient'
import { sleep } from '../../../utils/async'
import { shownEntryOf } from '../../lookup/shownEntry'
import { useLookupAnalysis } from '../../lookup/useLookupAnalysis'
import { DEFAULT_LOOKUP_PANEL_CONFIG } from '../config/lookupPanelConfig'
import { LookupPanel } from '../LookupPanel'
import { lookUpAhead, useDictionaryMeaning } from '../useDictionaryMeaning'

// Spying keeps the real dictionary client at work, and lets one test replace single answers of
// `lookupWord`.
vi.mock('../../../dictionary/dictionaryClient', { spy: true })

const BOOK = 7
const SENTENCE_RECT = { left: 0, right: 1, top: 0.1, bottom: 0.2 }

let root: Root
let screen: HTMLElement
let frame: HTMLIFrameElement

/** Joins the hooks and the panel as the reading screen does. */
function Lookup({ word, sentence }: { word: string; sentence: string }) {
  const { loading, retry, meaning } = useDictionaryMeaning(word, sentence, BOOK)
  const shown = shownEntryOf(word, meaning)
  // The nonce is 0 for every lookup, so a chip that is open stays chosen when the word changes,
  // unless a test closes it.
  const analysis = useLookupAnalysis({
    selected: { text: word, contextText: sentence },
    nonce: 0,
    config: DEFAULT_LOOKUP_PANEL_CONFIG,
    candidates: shown.candidates,
    isDictionaryLoading: loading,
  })
  return (
    <LookupPanel
      nonce={0}
      place={{ frame, sentenceRect: SENTENCE_RECT, rule: 'avoid' }}
      word={{
        ...shown,
        inflection: word,
        sentence,
        isPhrase: isMultiWord(word),
        loading,
        retry,
        mdictInfo: null,
        examples: { records: [], bookId: BOOK, onJump: () => {} },
        card: null,
      }}
      analysis={analysis}
      onClose={() => {}}
    />
  )
}

function lookUp(word: string, sentence: string): void {
  root.render(
    <StrictMode>
      <Lookup word={word} sentence={sentence} />
    </StrictMode>,
  )
}

async function signIn(account: number): Promise<void> {
  const body = JSON.stringify(TEST_ACCOUNTS[account])
  const { token, expires_at, user } = await (
    await fetch('/api/v1/auth/email/login', { method: 'POST', body })
  ).json()
  await saveSession({ token, expiresAt: expires_at, user })
}

/** Returns a function that lists the bodies of all requests to an endpoint so far. */
function spyOnRequests(endpoint: string) {
  // The spy lets calls through. The list is rebuilt whenever the returned function is called, so
  // it includes later requests; a matching request needs a JSON body, or the parse throws.
  const send = vi.spyOn(window, 'fetch')
  return () =>
    send.mock.calls
      .filter(([url]) => String(url).endsWith(endpoint))
      .map(([, init]) => JSON.parse(String(init?.body)))
}

/** Holds back what endpoints with this ending answer, until the returned function is called. */
function holdAnswers(ending: string): () => void {
  // Taken before the spy goes in; the implementation below would otherwise call itself without
  // end.
  const { fetch } = window
  let deliver = () => {}
  const delivery = new Promise<void>((resolve) => {
    deliver = resolve
  })
  // The request goes out at once and only the handing over of its response waits, so the call can
  // be seen while the answer is held.
  vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    const response = await fetch(url, init)
    if (String(url).endsWith(ending)) await delivery
    return response
  })
  return deliver
}

const shows = (text: string) => vi.waitFor(() => expect(screen.textContent).toContain(text), 90_000)
const button = (name: string | RegExp) => page.getByRole('button', { name })

beforeEach(async () => {
  screen = document.body.appendChild(document.createElement('div'))
  screen.className = 'reader-root'
  // The fixed position makes this the containing block for what the panel places absolutely, such
  // as its overlay.
  screen.style.cssText = 'position: fixed; inset: 0'
  screen.innerHTML = '<iframe style="width: 100%; height: 100%; border: 0"></iframe><div></div>'
  frame = screen.querySelector('iframe')!
  root = createRoot(screen.lastElementChild!)
  resetAiFailures()
  await db.books.put({ id: BOOK } as Book)
  await signIn(0)
})
afterEach(() => {
  root.unmount()
  screen.remove()
  vi.restoreAllMocks()
})

test('an explanation is asked for once for each account, and every lookup is counted', async () => {
  const requests = spyOnRequests('/ai/parse')
  const lookUpAndWait = async (word: string) => {
    lookUp(word, 'The river runs past the bank.')
    await shows(`这里的 ${word} 取它在句中的意思。`)
  }
  // Three lookups make two requests: the first asks for word and translation, the second only for
  // the word since the sentence is the same, and the third, a repeat, for nothing.
  await lookUpAndWait('river')
  await lookUpAndWait('bank')
  await lookUpAndWait('river')
  expect(requests()).toMatchObject([{ legs: ['word', 'translate'] }, { legs: ['word'] }])
  await button('翻译').click()
  await shows('译文：The river runs past the bank.')

  // The second account shares none of the first one's answers: `bank` is asked for again, and the
  // translation with it.
  await signIn(1)
  await lookUpAndWait('bank')
  await lookUpAndWait('past')
  expect(requests().slice(2)).toMatchObject([{ legs: ['word', 'translate'] }, { legs: ['word'] }])
  await waitFor(async () => {
    const counts = await db.wordLookups.where({ bookId: BOOK }).toArray()
    // The counts run across accounts and include the lookup that sent no request: `river` twice
    // under the first, `bank` once under each, `past` once.
    expect(counts.map(({ count }) => count)).toEqual([2, 1, 2])
  })
})

test('a long passage is translated up to the end of a sentence, which the panel tells', async () => {
  const requests = spyOnRequests('/ai/parse')
  const sentences = Array.from({ length: 40 }, (_, i) => `The ship sailed on through night ${i}.`)
  lookUp(sentences.join(' '), '')
  await shows('译文：The ship')
  const [{ selection }] = requests()
  // Forty sentences go in, and the request carries the first sixteen, numbered 0 to 15, with none
  // cut in half. The panel shows the start and the end of that same part around an ellipsis.
  expect(selection).toBe(sentences.slice(0, 16).join(' '))
  const source = screen.querySelector('.lookup-source')!
  expect(source.textContent).toMatch(/^The ship sailed on.* … .*sailed on through night 15\.$/)
  const lineHeight = Number.parseFloat(getComputedStyle(source).lineHeight)
  expect(source.clientHeight).toBeLessThan(3.5 * lineHeight)
})

test('the dictionary answers when the AI fails', async () => {
  lookUp('river', `The river ${MODEL_TROUBLE.fails}.`)
  await shows('AI 上游请求失败，请重试')
  await shows('河')
})

test('the dictionary answers while the AI takes long', async () => {
  const deliver = holdAnswers('/ai/parse')
  lookUp('lantern', 'A lantern was lit.')
  // The AI's answer is held, so this meaning comes from the dictionary once `AI_PATIENCE_MS` has
  // passed; after `deliver` the AI's meaning takes its place.
  await shows('灯笼')
  await shows('正在结合上下文分析…')
  deliver()
  await shows('这里的 lantern')
  expect(screen.querySelector('.lookup-meaning')!.textContent).toBe('测试释义')
})

test('signed out, the dictionary answers at once, and the AI wants a sign-in', async () => {
  await clearSession()
  const deliver = holdAnswers('')
  await ensureDictReady()
  await lookUpAhead('river')
  // The dictionary and the word are prepared beforehand so that the meaning stands in this very
  // first render; the checks right after it don't wait.
  flushSync(() => lookUp('river', 'A river.'))
  expect(screen.textContent).toContain('河')
  const atOnce = screen.textContent
  expect(atOnce).toContain('该功能需要登录后使用')
  deliver()
  await vi.waitFor(() => expect(window.fetch).toHaveResolved())
  // Leaves time for late renders: the answers that now arrive must not change a character of what
  // was shown.
  await sleep(50)
  expect(screen.textContent).toBe(atOnce)
})

test('a word that could not be looked up is not called missing, and can be tried again', async () => {
  await clearSession()
  const lost = { primary: null, allEntries: [], pronByHeadword: {}, failed: true as const }
  // Strict mode looks it up twice.
  vi.mocked(lookupWord).mockResolvedValueOnce(lost).mockResolvedValueOnce(lost)
  lookUp('apple', 'An apple.')
  await shows('词典加载失败，请重试')
  // The first lookup has used up both prepared failures, so the retry reaches the real dictionary.
  await button('重试').click()
  await shows('苹果')
})

test('the grammar view fills the screen, with every label above its words', async () => {
  lookUp('father', 'Father gave some advice that I have been turning over in my mind ever since.')
  await shows('测试释义')
  await button('语法').click()
  await shows('3 个成分')
  // Repeated until it holds, because the panel may still be growing to its full width.
  await waitFor(() => {
    expect(screen.querySelector('.lookup-panel')!.getBoundingClientRect().width).toBe(390)
    const labels = [...screen.querySelectorAll<HTMLElement>('[data-label]')]
    expect(labels).toHaveLength(3)
    for (const label of labels) {
      // Words that wrap have several rectangles; the label belongs above the first.
      const words = screen
        .querySelector(`[data-span="${label.dataset.label}"]`)!
        .getClientRects()[0]!
      const { left, bottom } = label.getBoundingClientRect()
      expect(Math.abs(left - words.left) + Math.abs(bottom - words.top)).toBeLessThan(3)
    }
  })
  await button(/（宾语）展开内部结构/).click()
  await shows('定语 that I have been')
  await button('返回划词面板').click()
  await shows('测试释义')
})

test('an analysis that comes after the panel has closed is there when it opens again', async () => {
  const deliver = holdAnswers('/ai/grammar')
  const requests = spyOnRequests('/ai/grammar')
  const sentence = 'Mother grew roses that climbed over the wall.'
  const analyse = async () => {
    lookUp('mother', sentence)
    await shows('测试释义')
    await button('语法').click()
  }
  await analyse()
  await vi.waitFor(() => expect(requests()).toHaveLength(1))
  // Clears the chosen tab, which would otherwise survive the change of word, so the grammar view
  // is gone when its answer arrives.
  await button('返回划词面板').click()
  lookUp('river', 'A river.')
  await shows('这里的 river')
  deliver()
  await analyse()
  await shows('3 个成分')
  // Still one request: the answer that came while nothing showed it was kept and used for the
  // second visit.
  expect(requests()).toEqual([{ sentence }])
})

// The last one, since the pause holds for the whole page.
test('a grammar service is left alone when its answers break off, but not when none comes', async () => {
  const { fetch } = window
  const timeOut = () => Promise.reject(new DOMException('', 'TimeoutError'))
  let answer: () => Promise<Response> = timeOut
  const requests = spyOnRequests('/ai/grammar')
  vi.mocked(window.fetch).mockImplementation((url, init) =>
    String(url).endsWith('/ai/grammar') ? answer() : fetch(url, init),
  )
  lookUp('sister', 'Sister sang.')
  await shows('测试释义')
  await button('语法').click()
  for (let i = 0; i < 3; i++) await button('重试').click()
  await shows('语法分析超时，请重试')
  // One automatic request and three retries, all timed out without an answer, and a retry is still
  // on offer.
  expect(requests()).toHaveLength(4)

  // Now a response does arrive, but reading its body fails. Three of these in a row bring up the
  // pause.
  answer = async () => Object.assign(new Response(), { json: timeOut })
  for (let i = 0; i < 3; i++) await button('重试').click()
  await shows('稍后再试')
})
