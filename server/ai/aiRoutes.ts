import { type Context, Hono } from 'hono'
import { type AiAccess, requireAccount } from './aiAccess'
import { AiRefusal } from './aiRefusal'
import type { ModelSettings } from './model'

/** An endpoint that asks the model. */
type ModelEndpoint = (c: Context, model: ModelSettings) => Promise<Response>

/** Each is loaded with its first request. */
const ENDPOINTS: Record<string, () => Promise<ModelEndpoint>> = {
  '/parse': async () => (await import('./parse')).answerParse,
  '/grammar': async () => (await import('./grammar')).answerGrammar,
  '/story': async () => (await import('./story')).answerStory,
  '/story/quiz': async () => (await import('./storyQuiz')).answerStoryQuiz,
}

/** The endpoints below /v1/ai that need a model. Without one they say so; no answer is made up. */
export function aiRoutes(access: AiAccess, findModel: () => Promise<ModelSettings | null>): Hono {
  const routes = new Hono()
  for (const [path, load] of Object.entries(ENDPOINTS)) {
    routes.post(path, async (c) => {
      // Checked first, so that no user signs in only to learn that there is no model.
      const model = await findModel()
      if (!model) throw new AiRefusal(503, 'AI_DISABLED', 'AI 暂不可用')
      requireAccount(c, access)
      return (await load())(c, model)
    })
  }
  return routes
}
