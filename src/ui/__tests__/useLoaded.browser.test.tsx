/*
 * Checks how `useLoaded` treats overtaken loads, failures, retries and values set by hand. A small
 * component turns the hook's result into text and buttons; the tests hand it a `load` function and
 * read the text. Passing a different function starts a new load and aborts the signal of the one
 * before.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { sleep } from '../../utils/async'
import { useLoaded } from '../useLoaded'

interface Props {
  load: (signal: AbortSignal) => Promise<string>
  keepValue?: boolean
}

function Shown({ load, keepValue }: Props) {
  const { value, failed, retry, setValue } = useLoaded(load, 'test', { keepValue })
  return (
    <>
      <output>{`${value ?? 'nothing'}${failed ? ' failed' : ''}`}</output>
      <button type="button" onClick={retry}>
        retry
      </button>
      <button type="button" onClick={() => setValue('own')}>
        change
      </button>
    </>
  )
}

function show() {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // Unmounting empties the container, so the next test finds a single status and one button of
  // each name.
  onTestFinished(() => root.unmount())
  return {
    render: (props: Props) => root.render(<Shown {...props} />),
    // An `output` element has the role of a status.
    shown: () => expect.element(page.getByRole('status')),
    press: (name: string) => page.getByRole('button', { name }).click(),
  }
}

test.each([
  { keepValue: false, meanwhile: 'nothing' },
  { keepValue: true, meanwhile: 'first' },
])('a load that was overtaken changes nothing: %j', async ({ keepValue, meanwhile }) => {
  const { render, shown } = show()
  render({ keepValue, load: async () => 'first' })
  await shown().toHaveTextContent('first')

  // These loads end only when the test calls `finish`, so they can be answered in the wrong order.
  const running: { signal: AbortSignal; finish: (value: string) => void }[] = []
  for (const count of [1, 2]) {
    const load = (signal: AbortSignal) =>
      new Promise<string>((finish) => running.push({ signal, finish }))
    render({ keepValue, load })
    await expect.poll(() => running.length).toBe(count)
    await shown().toHaveTextContent(meanwhile)
  }
  expect(running.map(({ signal }) => signal.aborted)).toEqual([true, false])
  running[1]!.finish('last')
  await shown().toHaveTextContent('last')
  // This load ignores its signal and answers anyway, so the hook must drop the value itself. The
  // pause gives a wrong update time to show.
  running[0]!.finish('late')
  await sleep(50)
  await shown().toHaveTextContent('last')
})

test('a failure is told and logged until a retry brings the value', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const load = vi.fn(async () => 'value').mockRejectedValueOnce(new Error('broken'))
  const { render, shown, press } = show()
  render({ load })
  await shown().toHaveTextContent('nothing failed')
  expect(log).toHaveBeenCalledExactlyOnceWith('[test] Loading failed:', new Error('broken'))
  await press('retry')
  // The anchors matter: 'value failed' would pass a plain text match.
  await shown().toHaveTextContent(/^value$/)
  await press('change')
  await shown().toHaveTextContent('own')
  // One failed load and one retry; setting a value by hand loads nothing.
  expect(load).toHaveBeenCalledTimes(2)
})
