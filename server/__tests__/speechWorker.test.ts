/*
 * Runs the speech worker as a process of its own, so that a crash there ends the worker and not
 * the test, and judges it by the size of the sound.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test } from 'vitest'

/** How many bytes of sound a text makes; undefined when the speaker has died of it. */
async function speak(text: string): Promise<number | undefined> {
  const worker = fork('server/speech.worker.mjs', { serialization: 'advanced', silent: true })
  onTestFinished(() => void worker.kill())
  worker.send({ id: 1, text, voice: 'slt', bitrate: 32 })
  // Whichever event comes first decides. An exit brings a code without `audio`, so the result is
  // undefined.
  const [answer] = await Promise.race([once(worker, 'message'), once(worker, 'exit')])
  return answer?.audio?.length
}

test('the speaker outlives a sentence of a long-winded novel', async () => {
  const text = 'The sea was calm, and the ship went on under all her sails, '.repeat(25)
  expect(await speak(text)).toBeGreaterThan(200_000)
})

test('asterisks between two scenes are not read out', async () => {
  expect(await speak('* * *')).toBeLessThan(2000)
})
