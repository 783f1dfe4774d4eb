/*
 * Mounts the flashcard home page over a filled history and times it until its figures have
 * replaced the placeholders, beside a bare read of the stored cards and reviews. It runs one round
 * without warm-ups.
 */
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import type { Bench } from '../../../scripts/bench/bench'
import { announceBackupRestored } from '../../db/restoreEvent'
import { setRoute } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { FlashcardHomePage } from '../home/FlashcardHomePage'
import { fillHistory, readHistory } from './history'
import '../../ui/styles/index.css'

export const home: Bench = {
  name: 'home: every figure shown after a start, beside reading all cards and reviews',
  rounds: 1,
  warmUps: 0,
  setup: fillHistory,
  async ours() {
    announceBackupRestored()
    setRoute(ROUTES.flashcardHome)
    const host = document.body.appendChild(document.createElement('div'))
    const root = createRoot(host)
    root.render(createElement(FlashcardHomePage))
    // Looks once per frame; the page is ready when the start button exists and no skeleton is
    // left.
    while (!host.querySelector('.home-start .btn') || host.querySelector('.skeleton')) {
      await new Promise(requestAnimationFrame)
    }
    root.unmount()
    host.remove()
  },
  bare: () => readHistory(),
}
