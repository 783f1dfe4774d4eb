import { HTTPException } from 'hono/http-exception'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** An error response in the nested form that the AI and OCR clients read. */
export class AiRefusal extends HTTPException {
  constructor(
    status: ContentfulStatusCode,
    readonly code: string,
    message: string,
  ) {
    super(status, { message, res: Response.json({ error: { code, message } }, { status }) })
  }
}

export function badModelOutput(): AiRefusal {
  return new AiRefusal(502, 'BAD_MODEL_OUTPUT', 'AI 没有给出可用的回答，请重试')
}
