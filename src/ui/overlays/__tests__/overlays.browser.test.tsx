/*
 * Drives the overlay components in a real browser with touches, clicks and keys, and checks what
 * is left in the DOM and which callbacks ran. Tests share one host element and draw into it
 * through `draw`, which commits before it returns, so a query on the next line sees the new tree.
 * Closing and being gone are two moments: an overlay may stay drawn while it leaves, so its
 * removal is mostly awaited with `waitFor`. The dialogs, sheets and `Panel` are told to close
 * through callbacks, and the state that those change lives in the test or in a small wrapper
 * component.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import '../../styles/index.css'
import { closeTopOverlay } from '../../../platform/navigation/overlayEvent'
import { SubPageHeader } from '../../controls/PageHeader'
import { TextArea } from '../../controls/TextArea'
import { ConfirmDialog } from '../ConfirmDialog'
import { ModalDialog } from '../ModalDialog'
import { MoreMenuButton } from '../MoreMenuButton'
import { Sheet } from '../Sheet'
import { Toast } from '../Toast'
import { useEscapeKey } from '../useEscapeKey'

/**
 * Each test gets a new root on the same host. Unmounting it afterwards also runs the effect
 * cleanups, so a listener for Escape does not live on into the next test.
 */
let root: Root
const host = document.createElement('div')
beforeEach(() => {
  document.body.append(host)
  root = createRoot(host)
})
afterEach(() => root.unmount())

/**
 * Without `flushSync` React would render later, and the lines after a `draw` would still query the
 * old DOM.
 */
function draw(element: ReactNode): void {
  flushSync(() => root.render(element))
}

// 'A' has used 200 of its 300 ms when 'B' comes. After 200 ms more, 400 in all, 'B' must still
// stand, which holds only if the new text restarted the time. The next 100 ms complete its 300,
// and the last step gives it time to leave.
test('a toast leaves by itself and starts again with a new text', () => {
  vi.useFakeTimers()
  // Restores the real clock even when an assertion fails; the tests below wait in real time.
  onTestFinished(() => void vi.useRealTimers())
  // State that a timer sets is committed at the end of each step, so a change begun in one step is
  // drawn before the next starts.
  const pass = (ms: number) => flushSync(() => vi.advanceTimersByTime(ms))
  const onDismiss = vi.fn()
  const toast = (message: string) => (
    <Toast message={message} durationMs={300} onDismiss={onDismiss} />
  )
  draw(toast('A'))
  pass(200)
  draw(toast('B'))
  pass(200)
  expect(document.querySelector('.toast')?.textContent).toBe('B')
  expect(document.querySelector('.toast[data-leaving]')).toBeNull()
  pass(100)
  pass(300)
  expect(document.querySelector('.toast')).toBeNull()
  expect(onDismiss).toHaveBeenCalledTimes(1)
})

test('each press closes the overlay that opened last', () => {
  // A plain set, not React state: deleting a name changes nothing on screen until `drawOpen` runs
  // again.
  const open = new Set<string>()
  const closeNext = () => {
    const before = [...open]
    const answered = closeTopOverlay()
    drawOpen()
    // Gives false when no overlay answered, else the names that this press closed. Two closed at
    // once would come out as 'inner,outer' and fail the comparison.
    return answered && before.filter((name) => !open.has(name)).join()
  }
  const dialog = (name: string, inside?: ReactNode) => (
    <ModalDialog open={open.has(name)} title={name} onClose={() => open.delete(name)}>
      {inside}
    </ModalDialog>
  )
  // Without names it only redraws what the set holds now.
  function drawOpen(...names: string[]) {
    for (const name of names) open.add(name)
    draw([
      <div key="1">{dialog('first')}</div>,
      <div key="2">{dialog('outer', dialog('inner'))}</div>,
    ])
  }

  // 'first' stands earlier in the tree but opens later, so it has to close first: the order of
  // opening counts, not the place in the tree.
  drawOpen('outer')
  drawOpen('first')
  expect([closeNext(), closeNext(), closeNext()]).toEqual(['first', 'outer', false])
  // All three open in one render. React runs a child's effects before its parent's, yet 'inner'
  // must close before the 'outer' that holds it.
  drawOpen('first', 'outer', 'inner')
  expect([closeNext(), closeNext(), closeNext()]).toEqual(['inner', 'outer', 'first'])
})

/**
 * The least an overlay can be: it takes no focus and shows its name while open. Its children stay
 * mounted after it closes, so a nested panel does not vanish with its parent.
 */
function Panel({ name, children }: { name: string; children?: ReactNode }) {
  const [open, setOpen] = useState(true)
  useEscapeKey(open, () => setOpen(false))
  return (
    <>
      {open && name}
      {children}
    </>
  )
}

test('one Escape closes one of the overlays that do not hold the focus', async () => {
  draw(
    <Panel name="bars">
      <Panel name="settings" />
    </Panel>,
  )
  // The text starts as 'barssettings'. The first Escape takes away the nested 'settings', the
  // second 'bars'; a key that closed both would leave '' at once.
  for (const left of ['bars', '']) {
    await userEvent.keyboard('{Escape}')
    await waitFor(() => expect(host.textContent).toBe(left))
  }
})

test('the back button can leave a question unanswered', () => {
  const onCancel = vi.fn()
  const onBack = vi.fn()
  draw(<ConfirmDialog open title="另存" onConfirm={() => {}} onCancel={onCancel} onBack={onBack} />)
  // True tells the caller that the press was used up. With `onBack` given, going back calls that
  // and does not count as a cancel.
  expect(closeTopOverlay()).toBe(true)
  expect([onBack.mock.calls.length, onCancel.mock.calls.length]).toEqual([1, 0])
})

/**
 * Holds `open` itself, so that `onClose` really starts the leaving; `onClosed` is passed on to
 * report its end.
 */
function PulledSheet({ onClosed }: { onClosed: () => void }) {
  const [open, setOpen] = useState(true)
  return (
    <Sheet
      open={open}
      title="今日回顾"
      dragToClose
      onClose={() => setOpen(false)}
      onClosed={onClosed}
    >
      …
    </Sheet>
  )
}

test('a sheet pulled down by 90 px springs back, by more it leaves', async () => {
  const onClosed = vi.fn()
  draw(<PulledSheet onClosed={onClosed} />)
  const sheet = document.querySelector<HTMLElement>('.sheet')!
  // Both pulls act on the same sheet, one after the other, so the 91 px pull also shows that the
  // sheet still works after springing back.
  for (const [distance, leaves] of [
    [90, false],
    [91, true],
  ] as const) {
    flushSync(() => pull(document.querySelector('.sheet-head')!, distance))
    // Asks whether the attribute exists, as its value may be an empty string.
    expect('leaving' in sheet.dataset).toBe(leaves)
    // Even after the pull of 91 px the sheet is only on its way out; `onClosed` must wait until it
    // has gone.
    expect(onClosed).not.toHaveBeenCalled()
  }
  await waitFor(() => expect(document.querySelector('.sheet')).toBeNull())
  expect(onClosed).toHaveBeenCalledTimes(1)
})

/**
 * Plays one finger that goes down at y = 300, moves once and lifts: a distance of 91 gives 300,
 * 391, 391. The shared identifier makes it one touch, and the events bubble so that handlers on
 * parents, React's among them, receive them. Only `changedTouches` is filled; `touches` stays
 * empty.
 */
function pull(element: Element, distance: number): void {
  const send = (type: string, clientY: number) => {
    const touch = new Touch({ identifier: 1, target: element, clientX: 100, clientY })
    element.dispatchEvent(new TouchEvent(type, { changedTouches: [touch], bubbles: true }))
  }
  send('touchstart', 300)
  send('touchmove', 300 + distance)
  send('touchend', 300 + distance)
}

test('the menu stays inside the window and runs the chosen item', async () => {
  const chosen = vi.fn()
  const rowClicked = vi.fn()
  const items = [
    { icon: 'trash', label: '删除', count: 0, onClick: () => {} },
    { icon: 'bookmark', label: '我的摘录', count: 3, onClick: chosen },
  ] as const
  // The bottom left corner of the window leaves no room below the button or to its left, so the
  // menu has to open upwards and keep its distance from the edge.
  const place = { position: 'fixed', left: 0, bottom: 0 } as const
  draw(
    // biome-ignore lint/a11y: stands for any clickable parent
    <div style={place} onClick={rowClicked}>
      <MoreMenuButton items={items} />
    </div>,
  )
  await page.getByRole('button', { name: '更多选项' }).click()
  // Forgets the click that opened the menu, so that the check below counts only what comes from
  // inside it.
  rowClicked.mockClear()
  const menu = page.getByRole('menu')
  await expect.element(menu).toBeVisible()
  await waitFor(() => {
    const box = menu.element().getBoundingClientRect()
    expect([box.left, box.height]).toEqual([8, 80])
    expect(box.bottom).toBeLessThan(
      document.querySelector('.icon-btn')!.getBoundingClientRect().top,
    )
  })
  // A count of 0 is not drawn, a count of 3 is.
  expect(menu.element().textContent).toBe('删除我的摘录3')
  await page.getByRole('menuitem', { name: '我的摘录' }).click()
  await waitFor(() => expect(chosen).toHaveBeenCalledTimes(1))
  // React passes events up the component tree, even out of a portal, so choosing an item would
  // also click the row unless the menu stops it.
  expect(rowClicked).not.toHaveBeenCalled()
  expect(document.querySelector('.menu')).toBeNull()
})

test.each([390, 1280])('the menu keeps to the page column in a window of %i', async (width) => {
  await page.viewport(width, 800)
  draw(
    <div className="page">
      <SubPageHeader title="牌组" onBack={() => {}}>
        <MoreMenuButton items={[{ icon: 'list', label: '排序', onClick: () => {} }]} />
      </SubPageHeader>
      <main className="page-body">
        <p className="column">…</p>
      </main>
    </div>,
  )
  await page.getByRole('button', { name: '更多选项' }).click()
  const menu = document.querySelector('.menu') as HTMLElement
  // Offsets come from the layout and ignore transforms, so an opening animation that scales or
  // shifts the menu would not change this edge.
  const right = menu.offsetLeft + menu.offsetWidth
  const column = document.querySelector('p.column')!.getBoundingClientRect().right
  expect(Math.abs(right - column)).toBeLessThan(5)

  // The menu was placed for the old width, so a change of the window's size has to close it.
  await page.viewport(width + 100, 800)
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('the menu can be used with the keyboard alone', async () => {
  const chosen: string[] = []
  const item = (label: string) =>
    ({ icon: 'list', label, onClick: () => chosen.push(label) }) as const
  draw(<MoreMenuButton items={[item('甲'), item('乙'), item('丙')]} />)
  const button = host.querySelector('button')!
  button.focus()
  // ArrowUp goes to the last item, 丙, ArrowDown wraps round to 甲 and the second ArrowDown reaches
  // 乙.
  await userEvent.keyboard('{Enter}{ArrowUp}{ArrowDown}{ArrowDown}')
  expect(document.activeElement?.textContent).toBe('乙')
  await userEvent.keyboard('{Escape}')
  // The button has the focus again and reports itself closed at once, while the menu itself may
  // take a moment longer to go.
  expect([document.activeElement, button.ariaExpanded]).toEqual([button, 'false'])
  await waitFor(() => expect(document.querySelector('.menu')).toBeNull())
  await userEvent.keyboard('{Enter}{ArrowUp}{Enter}')
  await waitFor(() => expect(chosen).toEqual(['丙']))
})

test('a sheet under another one is out of reach', async () => {
  const below = vi.fn()
  // Closing the upper sheet redraws the pair with it shut; the lower one is open throughout, and
  // its `onClose` only records a call.
  const later = (open: boolean) => (
    <>
      <Sheet open title="今日回顾" onClose={below}>
        <p style={{ height: 500 }} />
      </Sheet>
      <Sheet open={open} title="卡片" onClose={() => draw(later(false))}>
        …
      </Sheet>
    </>
  )
  draw(later(false))
  draw(later(true))
  const lower = document.querySelector('.sheet')!
  // Its box is final only when the sheet has stopped moving; measured earlier, the point below
  // could miss it.
  await waitFor(() => expect(lower.getAnimations()).toEqual([]))
  const { left, top } = lower.getBoundingClientRect()
  ;(document.elementFromPoint(left + 50, top + 50) as HTMLElement).click()
  // The click went to whatever lies on top at a point within the lower sheet's box. It must close
  // the upper sheet and leave the lower one alone.
  await waitFor(() => expect(document.querySelectorAll('.sheet')).toHaveLength(1))
  expect(below).not.toHaveBeenCalled()
})

// The content of 5000 px is far taller than the window, so the dialog has to limit its height and
// keep the foot with the buttons on screen.
test('a long question leaves its answers in view', () => {
  draw(
    <ConfirmDialog open title="删除" onConfirm={() => {}} onCancel={() => {}}>
      <p style={{ height: 5000 }} />
    </ConfirmDialog>,
  )
  const answers = document.querySelector('.dialog-foot')!.getBoundingClientRect()
  expect(answers.bottom).toBeLessThan(window.innerHeight)
})

test('a dialog keeps the keyboard and gives it back', async () => {
  const onCancel = vi.fn()
  const dialog = (open: boolean) => (
    <>
      <button type="button">先</button>
      <ConfirmDialog open={open} title="删除" onConfirm={() => {}} onCancel={onCancel} />
    </>
  )
  // Drawn closed first, so that the outer button can hold the focus before the dialog opens.
  draw(dialog(false))
  const before = host.querySelector('button')!
  before.focus()
  draw(dialog(true))
  const stops = []
  // The dialog has two stops, so the third Tab shows the wrap: it returns to 取消 and does not get
  // out to 先.
  for (let press = 0; press < 3; press++) {
    await userEvent.keyboard('{Tab}')
    stops.push(document.activeElement?.textContent)
  }
  expect(stops).toEqual(['取消', '确认', '取消'])
  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledTimes(1)
  // `onCancel` is only a mock here, so the dialog stays open until this redraw closes it.
  draw(dialog(false))
  expect(document.activeElement).toBe(before)
})

test('a dialog whose field takes the focus gives it back too', () => {
  const dialog = (open: boolean) => (
    <>
      <button type="button">先</button>
      <ModalDialog open={open} title="注释" onClose={() => {}}>
        <TextArea autoFocus readOnly label="注释" value="" />
      </ModalDialog>
    </>
  )
  draw(dialog(false))
  host.querySelector('button')!.focus()
  // `autoFocus` acts while React commits, before effects run. By then the active element is
  // already the field, so the way back must have been noted when the focus moved.
  draw(dialog(true))
  expect(document.activeElement?.ariaLabel).toBe('注释')
  draw(dialog(false))
  expect(document.activeElement).toBe(host.querySelector('button'))
})

test('Escape and Tab reach the sheet below a dialog whose opener has gone', async () => {
  const open = new Set(['sheet', 'opener'])
  const onClose = (name: string) => () => {
    open.delete(name)
    drawOpen()
  }
  const drawOpen = () =>
    draw(
      <Sheet open={open.has('sheet')} title="编辑卡片" onClose={onClose('sheet')}>
        <input aria-label="笔记" />
        {open.has('opener') && <button type="button">注释</button>}
        <ModalDialog open={open.has('dialog')} title="注释" onClose={onClose('dialog')}>
          <TextArea autoFocus readOnly label="注释" value="" />
        </ModalDialog>
      </Sheet>,
    )
  drawOpen()
  document.querySelector<HTMLElement>('.sheet button')!.focus()
  // The focused button goes in the same render that opens the dialog, so on closing there is no
  // opener to return to and the focus must fall back to the sheet.
  open.delete('opener')
  open.add('dialog')
  drawOpen()
  await userEvent.keyboard('{Escape}')
  expect([...open]).toEqual(['sheet'])
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.ariaLabel).toBe('笔记')
  ;(document.activeElement as HTMLElement).blur()
  // After the blur the focus is on the body, so the key event does not pass through the sheet; a
  // listener on the window still gets it.
  await userEvent.keyboard('{Escape}')
  expect([...open]).toEqual([])
})
