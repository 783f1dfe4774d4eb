import { buildSettings } from '../buildSettings'

/**
 * Where every request to the maker's server goes, and the only place that may get the app tokens
 * and the user's session: scheme and host without a trailing slash.
 */
export const SERVER_ORIGIN = serverOriginFrom(
  buildSettings.serverOrigin,
  globalThis.location?.origin ?? '',
)

/** Accounts, screen texts, shared books and the journal live below it; AI and speech at the origin itself. */
export const API_BASE = `${SERVER_ORIGIN}/api`

/** The public site: its home page has the app's packages, and it holds the legal texts. */
export const SITE_ORIGIN = withoutEndSlash(buildSettings.siteOrigin) || SERVER_ORIGIN

/** Tokens never travel in the clear, except to a server on the same machine. */
export function serverOriginFrom(configured: string, ownOrigin: string): string {
  const origin = withoutEndSlash(configured)
  if (!origin) return ownOrigin
  const isLocal = /^http:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(origin)
  return isLocal ? origin : origin.replace(/^http:/i, 'https:')
}

function withoutEndSlash(origin: string): string {
  return origin.trim().replace(/\/+$/, '')
}
