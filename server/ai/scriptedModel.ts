import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { streamSSE } from 'hono/streaming'
import type { ModelSettings } from './model'
import { MODEL_TROUBLE } from './modelTrouble'

const PIECE_LENGTH = 4

/** The answer to each task, from the task's input. */
const SCRIPTS: Record<string, (input: never) => string> = {
  parse({ word, translate, wanted }: { word: string; translate: string; wanted: string[] }) {
    const lines: Record<string, string> = {
      POS: 'n.',
      MEANING: '测试释义',
      SENSE: `这里的 ${word} 取它在句中的意思。`,
      TRANSLATION: `译文：${translate}`,
    }
    return wanted.map((label) => `${label}: ${lines[label]}`).join('\n')
  },

  /** The first word is the subject, the second the predicate, the rest an object that ends in a modifier. */
  grammar({ sentence, words }: { sentence: string; words: string[] }) {
    const part = (role: string, from: number, to: number) => ({ type: 'PIECE', role, from, to })
    const object = { ...part('宾语', 3, words.length), children: [part('定语', 5, words.length)] }
    const parts = [part('主语', 1, 1), part('谓语', 2, 2), object]
    return `\`\`\`json\n${JSON.stringify({ summary: '主谓宾结构。', translation: `译文：${sentence}`, parts })}\n\`\`\``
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
  const app = new Hono().post('/chat/completions', async (c) => {
    const { messages } = await c.req.json<{ messages: { content: string }[] }>()
    const [prompt = '', input = ''] = messages.map(({ content }) => content)
    // The text around a sentence doesn't count, so that one test book can hold every trouble.
    const asked = JSON.stringify({ ...JSON.parse(input), context: null })
    const script = SCRIPTS[/^Task: (\S+)/.exec(prompt)?.[1] ?? '']
    if (!script || asked.includes(MODEL_TROUBLE.fails))
      return c.json({ error: { message: 'scripted failure' } }, 401)

    const answer = asked.includes(MODEL_TROUBLE.rambles)
      ? 'What a fine question!'
      : script(JSON.parse(input) as never)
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
