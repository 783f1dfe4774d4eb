/*
 * Two benchmarks render the real shelf screen into a phone-sized host over 500 seeded books. One
 * goes from mounting to the first tiles and is set against raw reads of two stores; the other
 * scrolls for 60 frames and is set against 60 idle ones. Both share the module's host and root, so
 * setup has to attach the host and fill the table before showShelf runs, and teardown undoes both.
 */
import { createElement } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import type { Bench } from '../../../../scripts/bench/bench'
import { longestTask } from '../../../../scripts/bench/gauges'
import { DailyArticleProvider } from '../../../ai/shorts/DailyArticleProvider'
import { bareTransaction } from '../../../db/__bench__/bareTransaction'
import { db } from '../../../db/database'
import { BookshelfScreen } from '../BookshelfScreen'

const BOOKS = 500

const host = document.createElement('div')
host.style.cssText = 'position: fixed; top: 0; width: 390px; height: 844px'
let root: Root | undefined

const nextFrame = () => new Promise(requestAnimationFrame)

/** Stripes give the thumbnail the size of a real one. */
function drawCover(seed: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 180, height: 240 })
  const context = canvas.getContext('2d')!
  for (let top = 0; top < 240; top += 3) {
    // The seed moves hue, lightness and position, so the covers differ: seed 2 at top 3 gives hue
    // 23, lightness 26% and a left edge of 6.
    context.fillStyle = `hsl(${seed + top * 7} 60% ${20 + ((seed * top) % 60)}%)`
    context.fillRect((seed * top) % 90, top, 120, 3)
  }
  return canvas.toDataURL('image/jpeg', 0.82)
}

async function setup(): Promise<void> {
  await import('../../../ui/styles/index.css')
  document.body.append(host)
  // Ids run from 1 to 500 while the seeds start at 0. Put overwrites rows of the same id, so a
  // second setup doesn't fail on keys that exist.
  await db.bookShelf.bulkPut(
    Array.from({ length: BOOKS }, (_, at) => ({
      id: at + 1,
      title: `Book ${at}`,
      author: 'Author',
      cover: drawCover(at),
      addedAt: at,
      deletedAt: 0,
    })),
  )
}

/** Resolves when the first tiles are in the page. */
function showShelf(): Promise<void> {
  root?.unmount()
  // An unmounted React root can't render again, so each call makes a new one.
  root = createRoot(host)
  root.render(createElement(DailyArticleProvider, null, createElement(BookshelfScreen)))
  return new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      if (!host.querySelector('.book-tile')) return
      observer.disconnect()
      resolve()
    })
    // React commits after this synchronous code has ended, so the observer is in place before the
    // first tile can appear.
    observer.observe(host, { childList: true, subtree: true })
  })
}

async function teardown(): Promise<void> {
  root?.unmount()
  host.remove()
  await db.bookShelf.clear()
}

export const firstPaint: Bench = {
  name: 'shelf: 500 books until the first tiles, against reading them',
  rounds: 7,
  setup,
  async ours() {
    // An explicit transaction empties the database's query cache, as a start of the app does.
    await db.transaction('rw', db.bookShelf, () =>
      db.bookShelf.update(1, { addedAt: Math.random() }),
    )
    await showShelf()
    // Or decoding the covers would be charged to the bare side.
    root?.unmount()
  },
  async bare() {
    await bareTransaction('readonly', ['bookShelf', 'epubProgress'], (stores) => {
      for (const store of stores) {
        const request = store.getAll()
        request.onsuccess = () => request.result
      }
    })
  },
  teardown,
}

export const scrolling: Bench = {
  name: 'shelf: 60 frames of fast scrolling, against 60 idle ones',
  rounds: 3,
  gauge: longestTask,
  // The shelf is mounted here, outside the scrolled frames of ours.
  setup: () => setup().then(showShelf),
  async ours() {
    for (let frame = 0; frame < 60; frame++) {
      host.querySelector('main')!.scrollTop = frame * 400
      await nextFrame()
    }
  },
  async bare() {
    for (let frame = 0; frame < 60; frame++) await nextFrame()
  },
  teardown,
}
