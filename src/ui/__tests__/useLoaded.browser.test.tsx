import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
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
  onTestFinished(() => root.unmount())
  return {
    render: (props: Props) => root.render(<Shown {...props} />),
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

  const slow = Promise.withResolvers<string>()
  const last = Promise.withResolvers<string>()
  const loadSlowly = vi.fn((_: AbortSignal) => slow.promise)
  render({ keepValue, load: loadSlowly })
  await expect.poll(() => loadSlowly.mock.calls.length).toBe(1)
  await shown().toHaveTextContent(meanwhile)
  render({ keepValue, load: () => last.promise })
  await expect.poll(() => loadSlowly.mock.calls[0]![0].aborted).toBe(true)
  slow.resolve('late')
  await slow.promise
  await shown().toHaveTextContent(meanwhile)
  last.resolve('last')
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
  await shown().toHaveTextContent(/^value$/)
  await press('change')
  await shown().toHaveTextContent('own')
  expect(load).toHaveBeenCalledTimes(2)
})
