import type { ZodType } from 'zod'
import { parseJson } from '../../src/utils/json'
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
  /** What came from the user. It goes to the model as JSON, apart from the instructions. */
  input: unknown
  /** Shorter than the app's own time-out, so that the app receives the reason. */
  timeoutMs: number
  /** The signal of the app's request: a user who has left needs no answer. */
  signal: AbortSignal
}

/** Null when no model is configured. */
export function modelFromEnvironment(): ModelSettings | null {
  const { AI_BASE_URL: baseUrl, AI_MODEL: model, AI_API_KEY: apiKey } = process.env
  return baseUrl && model ? { baseUrl, model, apiKey } : null
}

/** The model's answer piece by piece. Fails with an `AiRefusal` that tells nothing of the model's own error. */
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
  const deadline = AbortSignal.timeout(task.timeoutMs)
  let finishReason: string | null | undefined
  try {
    const chunks = await client.chat.completions.create(
      {
        model: settings.model,
        stream: true,
        messages: [
          { role: 'system', content: `Task: ${task.name}\n\n${task.instructions}` },
          { role: 'user', content: JSON.stringify(task.input) },
        ],
      },
      { signal: AbortSignal.any([deadline, task.signal]) },
    )
    for await (const { choices } of chunks) {
      finishReason = choices[0]?.finish_reason ?? finishReason
      const text = choices[0]?.delta?.content
      if (text) yield text
    }
  } catch (error) {
    // Only the status: an error's text may quote the key.
    const status = error instanceof OpenAI.APIError ? error.status : undefined
    if (!task.signal.aborted) console.warn(`[ai] ${task.name}: the model failed`, status ?? '')
  }
  // A stream that was cut or aborted ends without an exception.
  if (finishReason === 'stop') return
  throw deadline.aborted
    ? new AiRefusal(504, 'UPSTREAM_TIMEOUT', 'AI 解析超时，请重试')
    : new AiRefusal(502, 'UPSTREAM_ERROR', 'AI 上游请求失败，请重试')
}

/** The JSON object in the model's whole answer, which may stand in a code fence. */
export async function askModelForJson<Answer>(
  settings: ModelSettings,
  task: ModelTask,
  schema: ZodType<Answer>,
): Promise<Answer> {
  let text = ''
  for await (const piece of streamModel(settings, task)) text += piece
  const { success, data } = schema.safeParse(
    parseJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)),
  )
  if (!success) throw badModelOutput()
  return data
}
