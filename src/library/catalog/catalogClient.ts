/** Loads the catalog and its fingerprints, and keeps a copy of each for when the server is away. */

import { readCachedJson, removeCachedJson, writeCachedJson } from '../../utils/network/cachedJson'
import { SERVER_ORIGIN } from '../../utils/network/serverOrigin'
import { serverRequest } from '../../utils/network/serverRequest'
import type { FingerprintBasis } from '../../vocab/coverage/coverageCache'
import {
  type BookstoreCatalog,
  type BookstoreFingerprints,
  isCatalogFile,
  isFingerprintsFile,
  normalizeCatalog,
  sameFingerprintBasis,
} from './catalogFiles'

interface Provenance {
  /** The stored copy had to do. */
  offline: boolean
  fetchedAt: number
}

interface CatalogLoadResult extends Provenance {
  catalog: BookstoreCatalog
}

interface FingerprintsLoadResult extends Provenance {
  fingerprints: BookstoreFingerprints
}

class CatalogUnavailableError extends Error {
  override name = 'CatalogUnavailableError'
  override message = '书城目录不可用'
}

class FingerprintsUnavailableError extends Error {
  override name = 'FingerprintsUnavailableError'
  override message = '书城指纹数据不可用'
}

const CATALOG_URL = `${SERVER_ORIGIN}/bookstore/catalog.json`
const FINGERPRINTS_URL = `${SERVER_ORIGIN}/bookstore/fingerprints.json`
const CATALOG_KEY = 'bookstore_catalog_v1'
const FINGERPRINTS_KEY = 'bookstore_fingerprints_v2'
const BOOKSTORE_FETCH_TIMEOUT_MS = 10_000
const RETRY_DELAY_MS = 400
const CATALOG_PAGE_COPY_TTL_MS = 300_000

let pageCopy: CatalogLoadResult | undefined

/** With `preferCache`, a catalog that this page fetched within the last five minutes will do. */
export async function fetchBookstoreCatalog({
  preferCache = false,
} = {}): Promise<CatalogLoadResult> {
  if (preferCache && pageCopy && Date.now() - pageCopy.fetchedAt < CATALOG_PAGE_COPY_TTL_MS) {
    return pageCopy
  }
  const file = await fetchWithRetry(CATALOG_URL, isCatalogFile)
  if (file) {
    const copy = { catalog: normalizeCatalog(file), fetchedAt: Date.now() }
    writeCachedJson(CATALOG_KEY, copy)
    pageCopy = { ...copy, offline: false }
    return pageCopy
  }
  const { catalog, fetchedAt } = Object(readCachedJson(CATALOG_KEY))
  if (!isCatalogFile(catalog) || !Number.isFinite(fetchedAt)) throw new CatalogUnavailableError()
  return { catalog: normalizeCatalog(catalog), fetchedAt, offline: true }
}

/** A stored copy is handed out only when it has the basis that the caller expects. */
export async function loadBookstoreFingerprints(
  expectedMeta?: FingerprintBasis | null,
): Promise<FingerprintsLoadResult> {
  const stored = readStoredFingerprints()
  const fetched = await fetchWithRetry(FINGERPRINTS_URL, isFingerprintsFile)
  const basis = fetched?.meta ?? expectedMeta
  const isStale = stored && basis && !sameFingerprintBasis(stored.fingerprints.meta, basis)
  // Before writing, so that a failed write leaves no copy of another basis behind.
  if (isStale) removeCachedJson(FINGERPRINTS_KEY)
  if (fetched) {
    const copy = { fingerprints: fetched, fetchedAt: Date.now() }
    writeCachedJson(FINGERPRINTS_KEY, copy)
    return { ...copy, offline: false }
  }
  if (!stored || isStale) throw new FingerprintsUnavailableError()
  return stored
}

function readStoredFingerprints(): FingerprintsLoadResult | null {
  const { fingerprints, fetchedAt } = Object(readCachedJson(FINGERPRINTS_KEY))
  const isIntact = isFingerprintsFile(fingerprints) && Number.isFinite(fetchedAt)
  return isIntact ? { fingerprints, fetchedAt, offline: true } : null
}

/** Null when two attempts have failed, for whatever reason. */
function fetchWithRetry<Content>(
  url: string,
  isValid: (value: unknown) => value is Content,
): Promise<Content | null> {
  return serverRequest(url, {
    cache: 'no-store',
    timeoutMs: BOOKSTORE_FETCH_TIMEOUT_MS,
    retryDelayMs: () => RETRY_DELAY_MS,
    async read(response) {
      const content: unknown = await response.json()
      if (!isValid(content)) throw new Error(`Malformed file at ${url}`)
      return content
    },
  }).catch(() => null)
}
