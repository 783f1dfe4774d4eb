/*
 * Checks in a real browser where `watchLostFocus` sends the focus when the focused control is
 * removed, replaced or hidden, and when the focus must stay where it is. Each test works in an
 * emptied `main` with the watcher running. The last one renders a `Button` that turns busy while
 * it has the focus.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { waitFor } from '../../../tests/fixtures/waitFor'
import { sleep } from '../../utils/async'
import { Button } from '../controls/Button'
import { watchLostFocus } from '../focus'

const host = document.createElement('main')
let stopWatching = () => {}
beforeEach(() => {
  document.body.append(host)
  stopWatching = watchLostFocus()
})
// The watcher stops first, so that emptying the host does not count as losing a control.
afterEach(() => {
  stopWatching()
  host.replaceChildren()
  host.remove()
})

const remove = (element: Element) => element.remove()
/**
 * The parser closes a `p` before an `h2`, so in the heading case the heading ends up beside an
 * empty paragraph, not inside it.
 */
const replaceBy = (markup: string) => (element: Element) => {
  element.outerHTML = markup
}

// Each row gives the markup, the way its `i` is lost, and the text of the element that must then
// have the focus. The space in 'text ' is what the paragraph keeps once its `i` is gone.
test.each([
  ['its successor', '<p><b>a</b><i>x</i></p>', replaceBy('<button>new</button>'), 'new'],
  ['the heading of a text', '<b>a</b><i>x</i>', replaceBy('<p><h2>Done</h2>text</p>'), 'Done'],
  [
    'the next row',
    '<p>one</p><p><i>x</i></p><p>three</p>',
    (x) => remove(x.parentElement!),
    'three',
  ],
  ['the row before the last', '<p>one</p><p><i>x</i></p>', (x) => remove(x.parentElement!), 'one'],
  ['what it stood in', '<p>text <i>x</i></p>', remove, 'text '],
  [
    'its neighbour, when hidden',
    '<p hidden>no</p><p><i>x</i></p><p>yes</p>',
    (x) => {
      x.parentElement!.hidden = true
    },
    'yes',
  ],
] satisfies [string, string, (lost: HTMLElement) => void, string][])(
  'the focus of a lost control goes to %s',
  async (_, markup, lose, heir) => {
    host.innerHTML = markup
    const control = host.querySelector('i')!
    // Without a tab index an `i` cannot take the focus.
    control.tabIndex = 0
    control.focus()
    lose(control)
    await waitFor(() => expect(document.activeElement?.textContent).toBe(heir))
  },
)

test('nothing gets the focus of a control that was left with a click beside it', async () => {
  host.innerHTML = '<p>text</p><section><button>x</button></section><button>next</button>'
  const control = host.querySelector('button')!
  control.focus()
  // Clicking plain text takes the focus off the button, so nothing focused is lost when the
  // section becomes inert.
  await userEvent.click(host.querySelector('p')!)
  control.parentElement!.inert = true
  // The watcher hears of the change first.
  await sleep(0)
  expect(document.activeElement).toBe(document.body)
})

test('Enter that is held down presses no control to which the focus moves', async () => {
  host.innerHTML = '<button>cancel</button><button>next</button>'
  const [control, next] = host.querySelectorAll('button')
  const act = vi.fn()
  control!.onclick = () => control!.remove()
  next!.onclick = act
  control!.focus()
  // The key goes down repeatedly before it comes up. The first press removes the control and the
  // repeats arrive with the focus on `next`, where only a fresh press may click.
  await userEvent.keyboard('{Enter>4/}')
  expect(document.activeElement).toBe(next)
  expect(act).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  expect(act).toHaveBeenCalledOnce()
})

test('a button that is busy keeps the focus, and neither acts nor submits', async () => {
  const act = vi.fn()
  const root = createRoot(host)
  const draw = (busy: boolean) =>
    root.render(
      <form
        onSubmit={(event) => {
          event.preventDefault()
          act()
        }}
      >
        <input aria-label="名称" />
        <Button type="submit" disabled={busy} onClick={act}>
          保存
        </Button>
      </form>,
    )
  draw(false)
  await waitFor(() => expect(host.querySelector('button')).not.toBeNull())
  host.querySelector('button')!.focus()
  draw(true)
  // The busy state is read from `ariaDisabled`, since a button with the native attribute could not
  // keep its focus.
  await waitFor(() => expect(host.querySelector('button')!.ariaDisabled).toBe('true'))
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(host.querySelector('button'))
  // Shift+Tab leads back to the input, where Enter would submit the form. Both the click and the
  // submit call `act`, so one check covers both.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}')
  expect(act).not.toHaveBeenCalled()
  root.unmount()
})
