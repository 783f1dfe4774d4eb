import { isText } from '../../src/utils/json'
import { AiRefusal, badModelOutput } from './aiRefusal'

/** Any chat endpoint of the common OpenAI form. */
export interface ModelSettings {
  baseUrl: string
  model: string
  /** Never logged, and never sent anywhere but to `baseUrl`. */
  apiKey?: string
}

interface ModelTask {
  /** Opens the prompt as "Task: <name>"; the scripted model of the tests goes by it. */
  name: string
  instructions: string
  /** What came from the user, apart from the instructions: a text as it is, anything else as JSON. */
  input: unknown
  /** Ends every attempt, before the app's own time-out, so that the app receives the reason. */
  deadline: AbortSignal
  /** The signal of the app's request: a user who has left needs no answer. */
  signal: AbortSignal
}

/** Other reasons for an end, which differ from model to model, mean a whole answer. */
const CUT_REASONS = new Set(['length', 'content_filter'])
/** What a model thinks before it answers; some templates swallow the opening tag. */
const THOUGHTS = /^.*<\/think(?:ing)?>|<think(?:ing)?>.*$/is
/** Marks between messages, which a model with a wrong template writes out: "<|im_end|>". */
const TURN_MARKS = /<\|\w*\|>|<\/s>/g

/** Null when no model is configured. */
export function modelFromEnvironment(): ModelSettings | null {
  const { AI_BASE_URL: baseUrl, AI_MODEL: model, AI_API_KEY: apiKey } = process.env
  return baseUrl && model ? { baseUrl, model, apiKey } : null
}

/** Yields the whole answer so far each time it grows. Fails with an `AiRefusal` that tells nothing of the model's own error. */
export async function* streamModel(
  settings: ModelSettings,
  task: ModelTask,
): AsyncGenerator<string> {
  const { OpenAI } = await import('openai')
  const client = new OpenAI({
    baseURL: settings.baseUrl,
    // Left out, these would be taken from the library's own environment variables.
    apiKey: settings.apiKey || 'none',
    organization: null,
    project: null,
    logLevel: 'off',
    maxRetries: 0,
  })
  const { deadline, signal, input } = task
  let written = ''
  let endReason: string | null | undefined
  try {
    const chunks = await client.chat.completions.create(
      {
        model: settings.model,
        stream: true,
        messages: [
          { role: 'system', content: `Task: ${task.name}\n\n${task.instructions}` },
          { role: 'user', content: isText(input) ? input : JSON.stringify(input) },
        ],
      },
      { signal: AbortSignal.any([deadline, signal]) },
    )
    for await (const { choices } of chunks) {
      endReason = choices?.[0]?.finish_reason || endReason
      const piece = choices?.[0]?.delta?.content
      if (!piece) continue
      written += piece
      const answer = written
        .replace(THOUGHTS, '')
        .replace(TURN_MARKS, '')
        .replace(/\r\n?/g, '\n')
        .trimStart()
      if (answer) yield answer
    }
  } catch (error) {
    // Only the status: an error's text may quote the key.
    const status = error instanceof OpenAI.APIError ? error.status : undefined
    if (!signal.aborted) console.warn(`[ai] ${task.name}: the model failed`, status ?? '')
  }
  // A stream that was cut or aborted ends without an exception.
  if (endReason && !CUT_REASONS.has(endReason)) return
  throw deadline.aborted
    ? new AiRefusal(504, 'UPSTREAM_TIMEOUT', 'AI 解析超时，请重试')
    : new AiRefusal(502, 'UPSTREAM_ERROR', 'AI 上游请求失败，请重试')
}

/**
 * What `read` makes of the model's whole answer. When that is nothing, or has faults, the model is asked
 * once more, and the better answer counts.
 */
export async function askModel<Answer extends object>(
  settings: ModelSettings,
  task: ModelTask,
  read: (text: string) => Answer | undefined,
  countFaults: (answer: Answer) => number = () => 0,
): Promise<Answer> {
  let answer = ''
  const ask = async () => {
    answer = ''
    for await (const text of streamModel(settings, task)) answer = text
    return read(answer)
  }
  const first = await ask().catch((error) => {
    // An answer that was cut is none, but may be whole the next time.
    if (!answer) throw error
  })
  if (first && countFaults(first) === 0) return first
  const second = await ask().catch((error) => {
    if (!first) throw error
  })
  const isBetter = second && (!first || countFaults(second) < countFaults(first))
  const best = isBetter ? second : first
  if (!best) throw badModelOutput()
  return best
}
