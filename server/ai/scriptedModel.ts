import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { streamSSE } from 'hono/streaming'
import { isRecord, parseJson } from '../../src/utils/json'
import type { ModelSettings } from './model'
import { MODEL_TROUBLE } from './modelTrouble'

const PIECE_LENGTH = 4

/** The answer to each task, from what the user's message holds and from the instructions. */
const SCRIPTS: Record<string, (input: never, prompt: string) => string> = {
  /** Only the lines that the instructions list, with line ends as some models write them. */
  parse({ text, sentence }: { text: string; sentence: string }, prompt) {
    const word = /⟦(.+)⟧/s.exec(text)?.[1]
    const lines: Record<string, string> = {
      PHRASE: '-',
      POS: 'n.',
      MEANING: '测试释义',
      SENSE: `这里的 ${word} 取它在句中的意思。`,
      TRANSLATION: `译文：${sentence}`,
    }
    const wanted = Array.from(prompt.matchAll(/^([A-Z]+): /gm), ([, label]) => label!)
    return wanted.map((label) => `${label}: ${lines[label]}`).join('\r\n')
  },

  /**
   * The first word is the subject, the second the predicate, the rest an object that ends in a modifier. In
   * a shorter sentence they are made up, as happens with real models.
   */
  grammar(sentence: string) {
    const words = sentence.split(' ')
    const wordsFrom = (place: number) => words.slice(place).join(' ') || 'nothing'
    return `SUMMARY: 主谓宾结构。
TRANSLATION: 译文：${sentence}
主语 | ${words[0]}
谓语 | ${words[1]}
宾语 | ${wordsFrom(2)}
- 定语 | ${wordsFrom(4)}`
  },

  /** The last word gets no question, as happens with real models. */
  story({ words }: { words: string[] }) {
    const paragraphs = words.map((word) => `Today we met the word ${word}. It was new to us.`)
    return JSON.stringify({ paragraphs, questions: words.slice(0, -1).map(scriptedQuestion) })
  },

  quiz({ words }: { words: { word: string }[] }) {
    return JSON.stringify({ questions: words.map(({ word }) => scriptedQuestion(word)) })
  },
}

function scriptedQuestion(word: string) {
  const wrong = [1, 2, 3].map((n) => ({ en: `wrong meaning ${n}`, zh: `错误释义 ${n}` }))
  return { word, right: { en: 'the right meaning', zh: '正确释义' }, wrong }
}

/**
 * For tests: a chat endpoint on loopback, so that they use the same code as a real model's answer.
 */
export function startScriptedModel(): Promise<ModelSettings> {
  const stumbledOver = new Set<string>()
  const app = new Hono().post('/chat/completions', async (c) => {
    const { messages } = await c.req.json<{ messages: { content: string }[] }>()
    const [prompt = '', message = ''] = messages.map(({ content }) => content)
    const input = parseJson(message) ?? message
    // The text around a sentence doesn't count, so that one test book can hold every trouble.
    const asked = isRecord(input) ? JSON.stringify({ ...input, text: null }) : message
    const script = SCRIPTS[/^Task: (\S+)/.exec(prompt)?.[1] ?? '']
    if (!script || asked.includes(MODEL_TROUBLE.fails))
      return c.json({ error: { message: 'scripted failure' } }, 401)

    const rambles =
      asked.includes(MODEL_TROUBLE.rambles) ||
      (asked.includes(MODEL_TROUBLE.stumbles) && !stumbledOver.delete(asked))
    if (rambles) stumbledOver.add(asked)
    const answer = rambles ? 'What a fine question!' : script(input as never, prompt)
    const isCut = asked.includes(MODEL_TROUBLE.cuts)
    const text = isCut ? answer.slice(0, (answer.length * 2) / 3) : answer
    return streamSSE(c, async (stream) => {
      const send = (choice: object) =>
        stream.writeSSE({ data: JSON.stringify({ choices: [choice] }) })
      if (asked.includes(MODEL_TROUBLE.hangs))
        return new Promise<void>((resolve) => stream.onAbort(resolve))
      for (let at = 0; at < text.length; at += PIECE_LENGTH) {
        await send({ delta: { content: text.slice(at, at + PIECE_LENGTH) } })
      }
      if (!isCut) await send({ delta: {}, finish_reason: 'stop' })
    })
  })
  return new Promise((resolve) => {
    const options = {
      fetch: app.fetch,
      port: 0,
      hostname: '127.0.0.1',
      overrideGlobalObjects: false,
    }
    serve(options, ({ port }) =>
      resolve({ baseUrl: `http://127.0.0.1:${port}`, model: 'scripted' }),
    ).unref()
  })
}
