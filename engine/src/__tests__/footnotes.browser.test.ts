/*
 * Follows links to notes through the footnote handler and checks what is shown of them. The
 * handler gets a link event, decides at once whether the link is a reference, and if so makes a
 * view, hands it out in `before-render` for the listener to place, and sends `render` when the
 * note stands alone in it. The views run on a fake renderer, so no real layout takes part. Links
 * are judged by role, by look and by the kind of their target.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import {
  type BookLink,
  type FootnoteEvents,
  FootnoteHandler,
  isFootnoteReference,
} from '../footnotes'
import type { View } from '../view'
import '../view'
import { bookOf, FakeRenderer } from '../view/__tests__/fakeRenderer'

// Keeps the real paginator from loading, so its element name stays free for the fake one below. A
// custom element name can be defined only once.
vi.mock('../paginator', () => ({}))

/**
 * Each target asks for another way to find the note: the element itself, the block around an
 * anchor, the block after it, or the next table cell. The last item and `lost` lead to nothing
 * that could be shown.
 */
const NOTES = `<p>Text before the notes.</p>
  <aside id="aside" role="doc-footnote"><b>First</b> note.</aside>
  <ol><li id="item" role="doc-endnote">Second note.</li></ol>
  <p>See <sup><a id="inside"></a>3</sup> the third note.</p>
  <a id="before"></a><p>Fourth note.</p>
  <a id="lost"></a><span>no block follows</span>
  <div><a id="fifth"></a><p>Fifth note.</p><a id="sixth"></a><p>Sixth note.</p></div>
  <p><a id="seventh">7.</a> Seventh note.</p>
  <p><a id="eighth"></a> </p><hr/><p>8 Eighth note.</p>
  <table><tr><td><a id="ninth">[9]</a></td><td>Ninth note.</td></tr></table>
  <div id="empty"></div>`
const BOOK = bookOf(['<p>The text with its references.</p>', NOTES])

const REFERENCE = '<a role="doc-noteref">1</a>'
const SUPERSCRIPT = '<a><sup>[1]</sup></a>'
const BRACKETED = 'A ferry<a href="#note">[1]</a>'

beforeAll(() => customElements.define('tessary-paginator', FakeRenderer))

function linkEvent(a: Element, href: string): CustomEvent<BookLink> {
  // Must be cancelable, since preventDefault has no effect on other events and defaultPrevented
  // would stay false.
  return new CustomEvent('link', { detail: { a, href }, cancelable: true })
}

/**
 * Sends a link to the handler; returns what it rendered, or undefined when it left the link alone.
 */
async function follow(markup: string, href: string, detectFootnotes = true) {
  const host = document.createElement('p')
  host.innerHTML = markup
  document.body.append(host)
  const handler = Object.assign(new FootnoteHandler(), { detectFootnotes })
  let shown: FootnoteEvents['render'] | undefined
  handler.addEventListener('before-render', (event) => {
    // The view arrives here before it has any content, and putting it in the document is the
    // listener's task.
    host.append((event as CustomEvent<FootnoteEvents['before-render']>).detail.view)
  })
  handler.addEventListener('render', (event) => {
    shown = (event as CustomEvent<FootnoteEvents['render']>).detail
  })
  const event = linkEvent(host.querySelector('a')!, href)
  try {
    const handled = handler.handle(BOOK, event)
    // Checked before the await on purpose: the handler must cancel the link synchronously, because
    // whoever sent the event looks at it as soon as the listeners return.
    expect(event.defaultPrevented).toBe(handled !== undefined)
    await handled
    if (!shown) return undefined
    const text = shown.view.renderer.getContents()[0]!.doc.body.innerHTML
    return { text, type: shown.type, hidden: shown.hidden }
  } finally {
    host.remove()
  }
}

// The type follows the role of the target and is null without one; only the aside is reported as
// hidden. For `eighth` the paragraph around the anchor is blank, so the note is the next block
// with text, past the rule. For `ninth` the cell holds just the label, and the note is the cell
// beside it.
test.each([
  [REFERENCE, 'c1#aside', '<b>First</b> note.', 'footnote', true],
  [REFERENCE, 'c1#item', 'Second note.', 'endnote', false],
  [
    SUPERSCRIPT,
    'c1#inside',
    '<p>See <sup><a id="inside"></a>3</sup> the third note.</p>',
    null,
    false,
  ],
  [SUPERSCRIPT, 'c1#before', '<p>Fourth note.</p>', null, false],
  [SUPERSCRIPT, 'c1#sixth', '<p>Sixth note.</p>', null, false],
  [REFERENCE, 'c1#seventh', '<p><a id="seventh">7.</a> Seventh note.</p>', null, false],
  [REFERENCE, 'c1#eighth', '<p>8 Eighth note.</p>', null, false],
  [BRACKETED, 'c1#ninth', '<td>Ninth note.</td>', null, false],
])('%s to %s shows the note alone', async (markup, href, text, type, hidden) => {
  expect(await follow(markup, href)).toEqual({ text, type, hidden })
})

// The target is a real note in all three cases, so the link alone decides. A role that names a way
// back outweighs the raised number.
test.each([
  ['an ordinary link', '<a>chapter two</a>', true],
  ['a way back from a note', '<a role="doc-backlink"><sup>1</sup></a>', true],
  ['a raised number when looks do not count', SUPERSCRIPT, false],
])('%s is left alone', async (_, markup, detectFootnotes) => {
  expect(await follow(markup, 'c1#aside', detectFootnotes)).toBeUndefined()
})

// Missing content and a section that doesn't exist fail with different messages. The book has two
// sections, so `c9` finds none.
test.each([
  ['c1#lost', 'Failed to extract footnote'],
  ['c1#empty', 'Failed to extract footnote'],
  ['c9#aside', 'Could not show'],
])('a note that cannot be shown fails: %s', async (href, message) => {
  await expect(follow(SUPERSCRIPT, href)).rejects.toThrow(message)
})

// A short label counts when it is raised or in brackets, even if the brackets stand outside the
// link. The target must be a fragment or file position within the book. A label that opens its
// paragraph belongs to the note itself and isn't a reference.
test.each([
  ['a ferry<a href="#n">[1]</a>', true],
  ['a ferry [<a href="c2#n">b</a>]', true],
  ['a ferry<a href="#n">[iv]</a>', true],
  ['a ferry<a href="filepos:0000123">(*)</a>', true],
  ['a ferry<sup style="vertical-align: top"><a href="#n">12</a></sup>', true],
  ['see page <a href="#page12">12</a>', false],
  ['a ferry<a href="#n">[see below]</a>', false],
  ['a ferry<a href="chapter2">[2]</a>', false],
  ['a ferry<a href="https://example.org/#n">[2]</a>', false],
  ['<a href="#reference">[1]</a> A ferry is a boat.', false],
])('%s refers to a note: %s', (markup, expected) => {
  const p = document.body.appendChild(document.createElement('p'))
  p.innerHTML = markup
  expect(isFootnoteReference(p.querySelector('a')!).maybe()).toBe(expected)
  p.remove()
})

test('of two taps on a reference the second shows the note, and neither counts as failed', async () => {
  const dialog = document.createElement('div')
  document.body.append(dialog)
  dialog.innerHTML = REFERENCE
  // Kept in a variable because the listener below replaces the content of the dialog, link
  // included.
  const a = dialog.querySelector('a')!
  const handler = new FootnoteHandler()
  const shown: string[] = []
  handler.addEventListener('before-render', (event) => {
    const { view } = (event as CustomEvent<FootnoteEvents['before-render']>).detail
    // Closing the older view cuts off the first note while it may still be loading. That must not
    // reject its promise, or Promise.all would fail.
    for (const old of dialog.querySelectorAll<View>('tessary-view')) old.close()
    dialog.replaceChildren(view)
  })
  handler.addEventListener('render', (event) => {
    shown.push((event as CustomEvent<FootnoteEvents['render']>).detail.href)
  })
  await Promise.all([
    handler.handle(BOOK, linkEvent(a, 'c1#aside')),
    handler.handle(BOOK, linkEvent(a, 'c1#item')),
  ])
  expect(shown).toEqual(['c1#item'])
  dialog.remove()
})
