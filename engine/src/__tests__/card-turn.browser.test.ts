/*
 * Checks how a card follows the finger and then settles, on a clock that the tests move by hand. A
 * turn gets a bare div as its card, is dragged with begin and move, and is let go with
 * settleByGesture or settle. Its callbacks write into an outcome list, the div's style shows the
 * drag, and the onRender offsets show where the settling ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CardTurn, type CardTurnOptions, type TurnDirection } from '../card-turn'

const WIDTH = 400

beforeEach(() => {
  // setTimeout stays real. Advancing the fake time moves performance.now and the animation frames
  // together, so a drag's speed doesn't depend on the machine.
  vi.useFakeTimers({ toFake: ['performance', 'requestAnimationFrame', 'cancelAnimationFrame'] })
})
afterEach(() => {
  vi.useRealTimers()
})

function setUp(options: Partial<CardTurnOptions> = {}) {
  const top = document.createElement('div')
  const outcome: string[] = []
  const turn: CardTurn = new CardTurn({
    getCards: () => ({ top }),
    pageWidth: WIDTH,
    // Reads the turn while the callback runs: 'next true true' means it is still active at that
    // moment, although active is false once the settling has resolved.
    onCommit: (direction) => outcome.push(`${direction} ${turn.active} ${turn.settleCommit}`),
    onCancel: () => outcome.push('cancelled'),
    ...options,
  })
  return { top, turn, outcome }
}

const offsetOf = (card: HTMLElement) => new DOMMatrix(card.style.transform).m41

/** Moves the finger by `way` in small steps that take `time` ms, after a first move of 0. */
function drag(turn: CardTurn, direction: TurnDirection, way: number, time: number) {
  expect(turn.begin(direction, 200)).toBe(true)
  turn.move(200, 0)
  for (let step = 1; step <= 10; step++) {
    vi.advanceTimersByTime(time / 10)
    turn.move(200 + (way * step) / 10, (way * step) / 10)
  }
}

// A next card starts at 0 and a prev card at -400, so 100 px of prev hold it at -300, and 500 px
// stop at 0. A slow drag commits from 65 px, one of 20 ms from 24 px. A card that leaves ends at
// -464, 64 px beyond the edge.
test.each<[string, TurnDirection, number, number, string, number, number]>([
  ['a slow drag past the limit', 'next', -65, 1000, 'next true true', -65, -WIDTH - 64],
  ['a slow drag up to the limit', 'next', -64, 1000, 'cancelled', -64, 0],
  ['a flick', 'next', -24, 20, 'next true true', -24, -WIDTH - 64],
  ['a flick that is too short', 'next', -23, 20, 'cancelled', -23, 0],
  ['a drag the wrong way', 'next', 90, 100, 'cancelled', 0, 0],
  ['a drag back to the page before', 'prev', 100, 1000, 'prev true true', 100 - WIDTH, 0],
  ['a release without movement', 'prev', 0, 100, 'cancelled', -WIDTH, -WIDTH - 64],
  ['a drag beyond the page', 'prev', 500, 100, 'prev true true', 0, 0],
])('%s settles (%s, %d px in %d ms): %s', async (_, direction, way, time, result, held, end) => {
  const rendered: number[] = []
  const { top, turn, outcome } = setUp({ onRender: (offset) => rendered.push(offset) })
  drag(turn, direction, way, time)
  expect(offsetOf(top)).toBe(held)

  const settled = turn.settleByGesture()
  vi.advanceTimersByTime(300)
  expect(outcome).toEqual([])
  vi.advanceTimersByTime(40)
  await settled
  expect(outcome).toEqual([result])
  expect(rendered.at(-1)).toBe(end)
  expect([top.style.transform, top.style.boxShadow, turn.active]).toEqual(['', '', false])
})

test('the shadow deepens with the distance and is written only when its step changes', () => {
  const { top, turn } = setUp()
  turn.begin('next', 200)
  turn.move(0, -200)
  expect(top.style.boxShadow).toBe('rgba(0, 0, 0, 0.235) 11px 0px 28px')
  // Emptied by hand, so that a second write would show: one more pixel must not bring the shadow
  // back.
  top.style.boxShadow = ''
  turn.move(-1, -201)
  expect(top.style.boxShadow).toBe('')
})

test('a refused, replaced or destroyed turn ends without a callback', async () => {
  const cards = [{ top: document.createElement('div') }, null]
  // The first begin gets the div, the second gets null and is refused, and the third gets the div
  // pushed later.
  const { turn, outcome } = setUp({ getCards: () => cards.shift() })
  turn.begin('next', 0)
  const settled = turn.settle(true)
  expect(turn.begin('next', 0)).toBe(false)
  expect(turn.active).toBe(false)
  // The fake clock stands still here, so this would hang if the refused begin left the running
  // settle unresolved.
  await settled
  cards.push({ top: document.createElement('div') })
  turn.begin('prev', 0)
  void turn.settle(true)
  turn.destroy()
  vi.advanceTimersByTime(1000)
  expect(outcome).toEqual([])
  expect(turn.active).toBe(false)
})
