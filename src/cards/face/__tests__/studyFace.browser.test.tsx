import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { makeCard } from '../../../../tests/fixtures/card'
import { buildSummaryHtml } from '../../../db/database'
import '../../../ui/styles/index.css'
import { StudyFace } from '../StudyFace'
import '../../../study/page/studyPage.css'

test('a card can be turned over while its word is selected', async () => {
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'display: flex; flex-direction: column; height: 600px'
  const card = makeCard({ id: 1, front: 'run', back: buildSummaryHtml({ word: 'run' }) })
  const onFlip = vi.fn()
  const face = <StudyFace card={card} isFlipped={false} onFlip={onFlip} tray={null} />
  flushSync(() => createRoot(host).render(face))

  await userEvent.dblClick(host.querySelector('h1')!, { position: { x: 10, y: 15 } })
  expect(String(getSelection())).toBe('run')
  await userEvent.click(host.querySelector('.study-prompt')!)
  expect(onFlip).toHaveBeenCalledTimes(1)
})
