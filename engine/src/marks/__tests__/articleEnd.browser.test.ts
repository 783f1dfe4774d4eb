/*
 * Opens an article with a judge button, colours a word of its text and checks which messages a
 * click on the button sends.
 */
import { expect, test } from 'vitest'
import { openInFrame } from '../../../../tests/fixtures/readerFrame'

test('the button at the end of an article calls the app and nothing else', async () => {
  const payload = {
    layout: 'article',
    articleEnd: { targetCount: 1, targetWords: ['whale'] },
    chapters: [{ title: 'One', paragraphs: ['A whale was seen.'] }],
  }
  const reader = await openInFrame(
    new Blob([JSON.stringify(payload)], { type: 'application/x-nuvik-txt' }),
  )
  reader.send('markTierColors', { words: [{ word: 'whale', tier: 3 }], mask: 8 })
  const { doc } = reader.chapter()
  const colored = () =>
    [...doc.querySelectorAll('.tcl-3')].map((span) => span.closest('p, .ne-word'))
  // Mask 8 is bit 3, which lets tier 3 show. A coloured whale inside an .ne-word would add a
  // second entry here.
  await expect.poll(colored).toEqual([doc.querySelector('p')])

  doc.querySelector<HTMLElement>('[data-nuvik-action="judge"]')!.click()
  await reader.next('articleEndJudge')
  // A tap reported by mistake might follow the judge message, so it gets time to arrive.
  await new Promise((resolve) => setTimeout(resolve, 100))
  const answers = reader.messages.map(({ type }) => type)
  expect(answers.filter((type) => /onClick|onSelectionEnd|Judge/.test(type))).toEqual([
    'articleEndJudge',
  ])
})
