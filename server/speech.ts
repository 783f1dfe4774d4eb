import { type ChildProcess, fork } from 'node:child_process'
import { join } from 'node:path'
import { Hono } from 'hono'
import { withTimeout } from '../src/utils/async'
import { createRequestTable } from '../src/utils/requestTable'
import { refuse } from './refusal'

const VOICES = { female: 'slt', male: 'rms' }
const LONGEST_TEXT = 2000
const CACHED_ANSWERS = 500
const ANSWER_MS = 15_000

type Audio = Uint8Array<ArrayBuffer>
type Answer = { id: number; audio?: Audio; error?: string }

/** Spoken words and sentences as MP3, below /v1/tts. */
export function speechRoutes(appToken: string): Hono {
  const routes = new Hono()
  const speak = createSpeaker()

  routes.use(async (c, next) => {
    if (c.req.header('X-App-Token') !== appToken) {
      throw refuse(401, 'app_token_invalid', '应用令牌无效')
    }
    await next()
  })

  routes.get('/audio', async (c) => {
    const word = (c.req.query('word') ?? '').trim()
    if (!/^[a-z][a-z' .-]{0,63}$/i.test(word))
      throw refuse(404, 'word_not_found', '没有这个词的发音')
    return c.body(await speak(word, VOICES.female, 48), 200, {
      'Content-Type': 'audio/mpeg',
      'X-Audio-Source': 'synth',
    })
  })

  routes.get('/sentence', async (c) => {
    const text = (c.req.query('text') ?? '').trim()
    if (!text || text.length > LONGEST_TEXT) throw refuse(400, 'invalid_text', '文本为空或过长')
    const voice = c.req.query('voice') === 'male' ? VOICES.male : VOICES.female
    return c.body(await speak(text, voice, 32), 200, { 'Content-Type': 'audio/mpeg' })
  })

  return routes
}

/**
 * One worker for all texts, started with the first one, and a small cache of its audio. It is a
 * process of its own: Node's WASI is experimental, and a crash in a thread would end the server.
 */
function createSpeaker() {
  const said = new Map<string, Promise<Audio>>()
  const requests = createRequestTable<Audio>()
  let worker: ChildProcess | undefined

  const start = () => {
    const started = fork(join(import.meta.dirname, 'speech.worker.mjs'), {
      execArgv: ['--no-warnings'],
      serialization: 'advanced',
    })
    started.on('message', ({ id, audio, error }: Answer) => {
      if (audio) requests.resolve(id, audio)
      else requests.reject(id, new Error(error))
    })
    const giveUp = (error: Error) => {
      if (worker !== started) return
      worker = undefined
      requests.rejectAll(error)
    }
    started.on('error', giveUp)
    started.on('exit', (code, signal) => giveUp(new Error(`speech ended with ${signal ?? code}`)))
    // Last, since each `message` listener makes the channel hold the process again.
    started.unref()
    started.channel?.unref()
    return started
  }

  return (text: string, voice: string, bitrate: number) => {
    const key = `${voice} ${bitrate} ${text}`
    let spoken = said.get(key)
    if (!spoken) {
      spoken = requests.request((id) => {
        worker ??= start()
        worker.send({ id, text, voice, bitrate })
      })
      spoken.catch(() => said.delete(key))
      said.set(key, spoken)
      if (said.size > CACHED_ANSWERS) said.delete(said.keys().next().value!)
    }
    // Audio that comes later still serves the next request for the same text.
    return withTimeout(spoken, ANSWER_MS, () => {
      throw new Error('speech took too long')
    })
  }
}
