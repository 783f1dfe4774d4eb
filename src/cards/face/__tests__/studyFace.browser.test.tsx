/*
 * Mounts StudyFace with made-up cards and checks what turns a card over and which text each side
 * shows. Two tests use real pointer clicks, because selections and hints depend on the browser's
 * own behaviour. The gap test renders both sides through one root and reads them from the shadow
 * root.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { makeCard } from '../../../../tests/fixtures/card'
import { buildSummaryHtml } from '../../../db/database'
import '../../../ui/styles/index.css'
import { StudyFace } from '../StudyFace'
import '../../../study/page/studyPage.css'

test('a card can be turned over while its word is selected', async () => {
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'display: flex; flex-direction: column; height: 600px'
  const card = makeCard({ id: 1, front: 'run', back: buildSummaryHtml({ word: 'run' }) })
  const onFlip = vi.fn()
  const face = <StudyFace card={card} isFlipped={false} onFlip={onFlip} tray={null} />
  flushSync(() => createRoot(host).render(face))

  // A range selection makes `isPlainTap` refuse a tap, unless the tap lands on a button.
  getSelection()!.selectAllChildren(host.querySelector('h1')!)
  await userEvent.click(host.querySelector('.study-prompt')!)
  expect(onFlip).toHaveBeenCalledTimes(1)
})

test.each([
  ['a#0', 'see [sth.] run', 'see it run', 'it'],
  ['a#b#1', 'see it […]', 'see it run', 'run'],
  ['a#2', 'see it run', 'see it run', undefined],
])('the card %s asks for its own gap', (guid, front, back, answer) => {
  // `shownSide` adds one to the digits after the last `#`: `a#0` owns gap 1 and shows its hint,
  // `a#b#1` owns gap 2 and shows `[…]` for want of one. `a#2` would own gap 3, which is not there,
  // so both answers stay plain and no `.cloze` is found.
  const text = 'see {{c1::it::sth.}} {{c2::run}}'
  const card = makeCard({ id: 1, guid, front: text, back: text })
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  const read = (isFlipped: boolean) => {
    const face = <StudyFace card={card} isFlipped={isFlipped} onFlip={() => {}} tray={null} />
    flushSync(() => root.render(face))
    const page = host.querySelector('.card-face-body > div')!.shadowRoot!.querySelector('body')!
    return [page.textContent, page.querySelector('.cloze')?.textContent]
  }
  expect(read(false)[0]).toBe(front)
  expect(read(true)).toEqual([back, answer])
  root.unmount()
})

test('a hint opens at a tap, which does not turn the card over', async () => {
  const host = document.body.appendChild(document.createElement('div'))
  const front = 'run<details class="hint"><summary>Hint</summary><p>r_n</p></details>'
  const card = makeCard({ id: 1, guid: 'a#0', front, back: 'b' })
  const onFlip = vi.fn()
  const face = <StudyFace card={card} isFlipped={false} onFlip={onFlip} tray={null} />
  flushSync(() => createRoot(host).render(face))
  const page = host.querySelector('.card-face-body > div')!.shadowRoot!
  const hint = page.querySelector('p')!
  // A closed `<details>` keeps its paragraph in the DOM, so visibility is checked and not
  // presence.
  expect(hint.checkVisibility()).toBe(false)
  await userEvent.click(page.querySelector('summary')!)
  expect(hint.checkVisibility()).toBe(true)
  // The click reaches the face as well, where `isPlainTap` rules out anything inside a `summary`.
  expect(onFlip).not.toHaveBeenCalled()
})
