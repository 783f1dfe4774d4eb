/*
 * Opens a chapter of five listings with highlighting off, then switches themes by message while
 * the book stays open. Colouring wraps words in new elements, so the test notes the text and a CFI
 * beforehand and compares both afterwards. The effects of a message are polled for, since sending
 * it does not wait for them.
 */
import { expect, test } from 'vitest'
import { buildEpub } from '../../../../../tests/fixtures/epub'
import { openInFrame } from '../../../../../tests/fixtures/readerFrame'

test('listings get the colours of the theme, and places in them stay', async () => {
  const code = 'const a = "&lt;b&gt;"\nreturn a'
  const body = `<pre><code class="language-js">${code}</code></pre>
    <pre data-language="Python">def f(): return 1</pre><pre class="code" lang="en">plain const</pre>
    <pre><code class="lang-js">const <b>a</b> = 1</code></pre>
    <pre><code class="lang-html">&lt;style&gt;a { color: red }&lt;/style&gt;</code></pre>`
  const book = new Blob([buildEpub({ chapters: [{ title: 'One', body }] })])
  const reader = await openInFrame(book, { style: { codeHighlightTheme: 'off' } })
  const { doc, index } = reader.chapter()
  const listings = () => [...doc.querySelectorAll('pre')]
  const before = listings().map(({ textContent }) => textContent)
  const range = doc.createRange()
  const text = doc.querySelector('code')!.firstChild!
  // Offsets 10 to 15 cover the string "<b>" with its quotes: each entity has become one character
  // in the parsed text.
  range.setStart(text, 10)
  range.setEnd(text, 15)
  const cfi = reader.view().getCFI(index!, range)
  const letters = range.toString()

  reader.send('changeStyle', { codeHighlightTheme: 'github' })
  const colored = () => listings().map((pre) => pre.querySelectorAll('.nuvik-code').length > 0)
  // The third listing names no programming language, just lang="en", and the fourth has a <b> of
  // its own within its code; both stay as they are.
  await expect.poll(colored).toEqual([true, true, false, false, true])
  expect(listings().map(({ textContent }) => textContent)).toEqual(before)
  const { anchor } = reader.view().resolveCFI(cfi)!
  // An anchor can be a function that still needs the document; a range turned into a string gives
  // its text.
  const found = typeof anchor === 'function' ? anchor(doc) : anchor
  expect(String(found)).toBe(letters)

  // Looks the keyword up anew at each poll, so that an element replaced by the next theme is not
  // read.
  const keyword = () => getComputedStyle(doc.querySelector('.hljs-keyword')!).color
  await expect.poll(keyword).toBe('rgb(215, 58, 73)')
  reader.send('changeStyle', { codeHighlightTheme: 'github-dark' })
  await expect.poll(keyword).toBe('rgb(255, 123, 114)')
})
