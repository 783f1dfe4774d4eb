import { fork } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test } from 'vitest'

test('the speaker outlives a sentence of a long-winded novel', async () => {
  const worker = fork('server/speech.worker.mjs', { serialization: 'advanced', silent: true })
  onTestFinished(() => void worker.kill())
  const text = 'The sea was calm, and the ship went on under all her sails, '.repeat(25)
  worker.send({ id: 1, text, voice: 'slt', bitrate: 32 })
  const [answer] = await Promise.race([once(worker, 'message'), once(worker, 'exit')])
  expect(answer?.audio?.length).toBeGreaterThan(200_000)
})
