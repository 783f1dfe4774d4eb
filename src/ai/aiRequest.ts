import { buildSettings } from '../utils/buildSettings'
import { newRequestId } from '../utils/network/request'
import { ServerError, type ServerRequest, serverRequest } from '../utils/network/serverRequest'
import { AiServiceError } from './aiService'

export interface AiRequest<Answer = unknown> extends ServerRequest<Answer> {
  url: string
  requestId?: string
}

/** What one service tells the user about its failures. */
export interface AiFailures {
  /** A refusal for another reason than a missing sign-in. */
  refused: (refusal: ServerError) => AiServiceError
  /** A successful answer that is not JSON. */
  unreadable: () => AiServiceError
  network: () => AiServiceError
  timeout: (failure: ServerError) => AiServiceError
  /** The browser stopped the transfer; counts as a network failure when not given. */
  aborted?: () => AiServiceError
}

/** A request to an AI service of the server; fails with `AiServiceError` only. */
export async function sendAiRequest<Answer = unknown>(
  { url, requestId = newRequestId(), headers, ...request }: AiRequest<Answer>,
  failures: AiFailures,
): Promise<Answer> {
  try {
    return await serverRequest(url, {
      method: 'POST',
      session: true,
      appToken: buildSettings.featureAppToken,
      headers: { 'X-Request-Id': requestId, ...headers },
      ...request,
    })
  } catch (error) {
    if (!(error instanceof ServerError)) throw failures.unreadable()
    if (error.status) throw wantsSignIn(error) ? signInError() : failures.refused(error)
    if (error.reason === 'TimeoutError') throw failures.timeout(error)
    throw (error.reason === 'AbortError' && failures.aborted?.()) || failures.network()
  }
}

function wantsSignIn({ status, code }: ServerError): boolean {
  return [401, 403].includes(status) && ['SESSION_REQUIRED', 'UNAUTHORIZED'].includes(code)
}

function signInError(): AiServiceError {
  return new AiServiceError('请登录后使用 AI', false, 'SESSION_REQUIRED')
}
