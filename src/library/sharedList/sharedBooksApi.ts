import { readAuthApiError } from '../../platform/account/authError'
import { forceSignOut, isSessionGoneCode } from '../../platform/account/session'
import { clamp } from '../../utils/clamp'
import { fetchWithTimeout, SHORT_ANSWER_MS } from '../../utils/network/request'
import { API_BASE } from '../../utils/network/serverOrigin'
import type {
  LeaderboardEntry,
  SharedBookPage,
  SharedBookUpload,
  SharedSort,
} from './sharedBookTypes'

/** Why a request about the shared list failed; the message is for the user. */
export class SharedBooksApiError extends Error {
  override name = 'SharedBooksApiError'

  constructor(
    readonly code: string,
    message: string,
    /** HTTP status, 0 when the server was not reached. */
    readonly status: number,
    /** In seconds, when the server names them. */
    readonly retryAfter?: number,
  ) {
    super(message)
  }
}

interface RequestOptions {
  method?: 'GET' | 'POST' | 'DELETE'
  token: string
  body?: object
}

export const SHARED_PAGE_SIZE = 30

/** Resolves to the id of the shared book that the recommendation counts for. */
export function uploadSharedBook(token: string, body: SharedBookUpload): Promise<{ id: string }> {
  return sharedBooksRequest('', { method: 'POST', token, body })
}

export function listSharedBooks(
  token: string,
  offset: number,
  limit: number,
  sort: SharedSort,
): Promise<SharedBookPage> {
  const query = `?offset=${Math.max(0, offset)}&limit=${clamp(limit, 1, 100)}&sort=${sort}`
  return sharedBooksRequest(query, { token })
}

export function fetchSharedLeaderboard(token: string): Promise<{ items: LeaderboardEntry[] }> {
  return sharedBooksRequest('/leaderboard', { token })
}

export async function withdrawSharedRecommendation(token: string, id: string): Promise<void> {
  await sharedBooksRequest(`/${encodeURIComponent(id)}/recommendation`, { method: 'DELETE', token })
}

export async function reportSharedBook(token: string, id: string): Promise<void> {
  await sharedBooksRequest(`/${encodeURIComponent(id)}/report`, { method: 'POST', token })
}

export function sharedCoverUrl(coverUrl: string): string {
  return coverUrl ? API_BASE + coverUrl : ''
}

async function sharedBooksRequest<Answer>(
  suffix: string,
  { method = 'GET', token, body }: RequestOptions,
): Promise<Answer> {
  const response = await fetchWithTimeout(`${API_BASE}/v1/shared-books${suffix}`, {
    method,
    headers: {
      Authorization: `Bearer ${token}`,
      ...(body && { 'Content-Type': 'application/json' }),
    },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(SHORT_ANSWER_MS),
  }).catch(() => {
    throw new SharedBooksApiError('network_error', '网络连接失败，请检查网络后重试', 0)
  })
  if (response.ok) return response.json()
  // Refusals have the same form as those of the account API.
  const { code, message, status, retryAfter } = await readAuthApiError(response)
  if (status === 401 && isSessionGoneCode(code)) await forceSignOut(token)
  throw new SharedBooksApiError(code, message, status, retryAfter)
}
