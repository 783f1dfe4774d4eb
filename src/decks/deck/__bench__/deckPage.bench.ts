/*
 * Measures the longest task while a long deck page scrolls, against a plain box of fixed height
 * that scrolls by the same steps. Setup fills the database, mounts the real page under a memory
 * router and waits for its rows; both runs then share one scrolling routine.
 */
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { MemoryRouter, Route, Routes } from 'react-router-dom'
import type { Bench } from '../../../../scripts/bench/bench'
import { longestTask } from '../../../../scripts/bench/gauges'
import { fillHistory } from '../../__bench__/history'
import { DeckPage } from '../DeckPage'
import '../../../ui/styles/index.css'

const BOOK = 101
/**
 * One fling covers 120 × 200 = 24,000 pixels, which is about 520 rows of 46 pixels.
 */
const FRAMES = 120
const PIXELS_PER_FRAME = 200

let list: HTMLElement
let plainList: HTMLElement
let unmount: () => void

const nextFrame = () => new Promise(requestAnimationFrame)

/** Takes longer than the plain box by the frames that the list drops. */
async function fling(scroller: HTMLElement): Promise<void> {
  // Goes on from where the last fling stopped, so a further round reaches new rows.
  const start = scroller.scrollTop
  for (let frame = 1; frame <= FRAMES; frame++) {
    scroller.scrollTop = start + frame * PIXELS_PER_FRAME
    await nextFrame()
  }
}

export const deckScrolling: Bench = {
  name: 'deck page: flinging through a book of 2,500 cards',
  rounds: 2,
  gauge: longestTask,
  async setup() {
    await fillHistory()
    const host = document.createElement('div')
    host.style.height = '844px'
    plainList = document.createElement('div')
    plainList.style.cssText = 'height: 844px; overflow: auto'
    plainList.innerHTML = '<div style="height: 200000px"></div>'
    document.body.append(host, plainList)
    const root = createRoot(host)
    const route = createElement(Route, { path: '/deck/:id', element: createElement(DeckPage) })
    const routes = createElement(Routes, null, route)
    root.render(createElement(MemoryRouter, { initialEntries: [`/deck/${BOOK}`] }, routes))
    unmount = () => {
      root.unmount()
      host.remove()
      plainList.remove()
    }
    // The cards load asynchronously, and the list element exists only once there are some.
    while (!host.querySelector('.deck-row')) await nextFrame()
    list = host.querySelector('.virtual-list')!
  },
  ours: () => fling(list),
  bare: () => fling(plainList),
  teardown: async () => unmount(),
}
