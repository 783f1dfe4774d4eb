/*
 * Runs the page spring from 100 to 380 on an invented frame clock, and checks that it never steps
 * back and ends exactly on its target.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { springTo } from '../animation'

test.each([8, 17, 33, 50, 200])(
  'a released page comes to rest without swinging at %i ms a frame',
  async (frameMs) => {
    let now = 0
    // Calls back at once, so no real time passes.
    vi.stubGlobal('requestAnimationFrame', (show: (time: number) => void) => {
      now += frameMs
      show(now)
    })
    onTestFinished(() => void vi.unstubAllGlobals())
    const places: number[] = []
    const render = (place: number) => places.push(place)
    await springTo(100, 380, 2, render, () => true)
    expect(places).toEqual([...places].sort((a, b) => a - b))
    expect(places.at(-1)).toBe(380)
  },
)
