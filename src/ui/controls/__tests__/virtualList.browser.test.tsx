/*
 * Checks the list in a real browser, since the rows drawn depend on measured heights and scroll
 * events. One root is rendered again with other props while the test scrolls it.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { waitFor } from '../../../../tests/fixtures/waitFor'
import '../../styles/index.css'
import { VirtualList } from '../VirtualList'

test('draws what is visible and asks for more only on scrolling near the end', async () => {
  const host = document.createElement('div')
  host.style.height = '680px'
  document.body.append(host)
  const root = createRoot(host)
  const onLoadMore = vi.fn()
  const list = (count: number, loadingMore: boolean) =>
    flushSync(() =>
      root.render(
        <VirtualList
          items={Array.from({ length: count }, (_, at) => at)}
          itemHeight={68}
          keyExtractor={(item) => item}
          render={(item) => <b>{item}</b>}
          onLoadMore={onLoadMore}
          hasMore
          loadingMore={loadingMore}
        />,
      ),
    )
  const drawn = () => {
    const rows = [...host.querySelectorAll('b')].map((row) => row.textContent)
    return `${rows[0]}–${rows.at(-1)}`
  }
  const scroller = () => host.firstElementChild as HTMLElement

  list(1000, false)
  // 680 / 68 = 10 visible rows, plus 5 of overscan below.
  expect(drawn()).toBe('0–14')
  scroller().scrollTop = 6800
  // Row 100 is now at the top: 100 - 5 = 95 up to 110 + 5 = 115, which is exclusive.
  await waitFor(() => expect(drawn()).toBe('95–114'))
  const row = [...host.querySelectorAll('b')].find(({ textContent }) => textContent === '100')
  expect(row?.parentElement?.getBoundingClientRect().top).toBe(host.getBoundingClientRect().top)

  // The browser caps this at 68000 - 680 = 67320, the very end.
  scroller().scrollTop = 1000 * 68
  await waitFor(() => expect(onLoadMore).toHaveBeenCalledTimes(1))
  list(1000, true)
  scroller().scrollTop -= 10
  // Row 984 appears only after the small scroll back (67310 / 68 is 989 whole rows, less 5), so
  // the handler has run by the time the calls are counted again.
  await waitFor(() => expect(drawn()).toBe('984–999'))
  expect(onLoadMore).toHaveBeenCalledTimes(1)

  list(0, true)
  expect(host.textContent).toBe('加载中…')
  root.unmount()
})
