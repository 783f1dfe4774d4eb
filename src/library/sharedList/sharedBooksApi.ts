/*
 * Wraps the server's endpoints for the shared list in typed functions. Each takes the session
 * token from its caller and goes through one helper that adds the base path, so failures surface
 * as whatever the common request function rejects with.
 */
import { clamp } from '../../utils/clamp'
import { API_BASE } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import type {
  LeaderboardEntry,
  SharedBookPage,
  SharedBookUpload,
  SharedSort,
} from './sharedBookTypes'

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
  // Keeps the numbers within range before they reach the server: an offset of -5 becomes 0, a
  // limit of 500 becomes 100.
  const query = `?offset=${Math.max(0, offset)}&limit=${clamp(limit, 1, 100)}&sort=${sort}`
  return sharedBooksRequest(query, { token })
}

export function fetchSharedLeaderboard(token: string): Promise<{ items: LeaderboardEntry[] }> {
  return sharedBooksRequest('/leaderboard', { token })
}

export async function withdrawSharedRecommendation(token: string, id: string): Promise<void> {
  // The id is encoded so that a slash or question mark in it can't change the path. Awaiting
  // without returning drops the server's answer.
  await sharedBooksRequest(`/${encodeURIComponent(id)}/recommendation`, { method: 'DELETE', token })
}

export async function reportSharedBook(token: string, id: string): Promise<void> {
  await sharedBooksRequest(`/${encodeURIComponent(id)}/report`, { method: 'POST', token })
}

export function sharedCoverUrl(coverUrl: string): string {
  // An empty path stays empty; with the base in front it would look like a real address.
  return coverUrl ? API_BASE + coverUrl : ''
}

/**
 * The answer type is the caller's claim and isn't checked at run time. The token is split off
 * because the request function expects it under the name session.
 */
function sharedBooksRequest<Answer>(
  suffix: string,
  { token, ...request }: RequestOptions,
): Promise<Answer> {
  return serverRequest(`${API_BASE}/v1/shared-books${suffix}`, { ...request, session: token })
}
