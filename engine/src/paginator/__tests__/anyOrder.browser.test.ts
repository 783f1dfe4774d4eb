/*
 * Throws forty random acts and finger strokes at a book of seven chapters, then checks that it
 * comes to rest on a proper page with nothing left over. All choices come from one seeded
 * generator, so the order of the calls to it is part of the test: an added or moved pick changes
 * everything after it.
 */
import { expect, test } from 'vitest'
import { finger } from './finger'
import { openBook, prose, resize, restyle, settled } from './openBook'

/** Everything a reader and the app can do, in a hurry; a failing seed fails again. */
test.each([7, 21, 42])('whatever happens at once ends on a page of the book, %i', async (seed) => {
  const pick = chooser(seed)
  const chapters = Array.from({ length: 7 }, (_, i) => ({
    // The last jump needs a text to end on: an empty chapter is passed over.
    body: prose(`c${i}_`, pick([0, 1, 3, 9]) || Number(i === 5)),
    css: pick(['', '', 'html { writing-mode: vertical-rl }', 'html { direction: rtl }']),
    broken: i === 4,
  }))
  const book = openBook(chapters, { attributes: { animated: 'true' } })
  const { paginator, reports, holds } = book
  const failures: unknown[] = []
  // Chapter 4 is broken on purpose, so its error is expected; any other is collected and fails the
  // test at the end.
  const goTo = (index: number) =>
    paginator
      .goTo({ index, anchor: pick([0, 0.5, 1]) })
      .catch((error) => String(error).includes('damaged') || failures.push(error))
  const acts = [
    () => paginator.next(),
    () => paginator.next(),
    () => paginator.prev(),
    () => goTo(pick([0, 1, 2, 3, 4, 5, 6])),
    () => resize(book, pick([300, 400, 800]), pick([400, 600])),
    () => restyle(book, `body { font-size: ${pick([12, 16, 22])}px }`),
    () => paginator.setAttribute('flow', pick(['paginated', 'scrolled'])),
    () => paginator.toggleAttribute('card-gesture-active'),
    () => paginator.scrolled && paginator.setScrollPosition(pick([0, 200, 900])),
    () => paginator.scrollBy(pick([-300, 300]), pick([-700, 50, 700])),
  ]
  const point = (): [number, number] => [pick([20, 150, 280]), pick([50, 200, 350])]
  const stroke = async () => {
    const from = point()
    await finger.down(from)
    await finger.drag(from, point(), { steps: pick([1, 3, 6]) })
    await pick([finger.up, finger.up, finger.cancel])()
  }
  await goTo(0)
  for (let act = 0; act < 40; act++) {
    // An act is not awaited, so the next one may start in the middle of it, whereas a stroke is
    // sent to its end.
    if (pick([true, false])) pick(acts)()
    else await stroke()
    await new Promise((resolve) => setTimeout(resolve, pick([0, 0, 10, 60])))
  }
  await settled(book, 40)
  // Start divided by size is a whole page number only when the view rests exactly on a page.
  if (!paginator.scrolled) expect(paginator.start / paginator.size).toBeCloseTo(paginator.page)
  paginator.setAttribute('flow', 'paginated')
  await goTo(5)
  await settled(book, 40)

  expect(failures).toEqual([])
  expect(reports.at(-1)!.index).toBe(5)
  expect(paginator.start / paginator.size).toBeCloseTo(paginator.page)
  const shown = paginator.shadowRoot!.getElementById('container')!.childElementCount
  // Chapters still held must match the views in the container, or one was released twice or not at
  // all.
  expect(holds.reduce((sum, count) => sum + count)).toBe(shown)
  paginator.destroy()
  await settled(book)
  expect(new Set(holds)).toEqual(new Set([0]))
})

/**
 * A small linear generator: seed 7 leads to 1282168116, about 0.597 of the range, which picks the
 * third of four entries. The quotient stays below 1, so the index never runs past the list.
 */
function chooser(seed: number): <T>(list: T[]) => T {
  let state = seed
  return (list) => {
    state = (state * 1103515245 + 12345) % 0x80000000
    return list[Math.floor((state / 0x80000000) * list.length)]!
  }
}
