/** How the browsers and the bundler say that code which is loaded on demand did not arrive. */
const CODE_NOT_LOADED = /dynamically imported module|module script failed|Unable to preload CSS/

/** The message of a caught error, or `fallback` when it has none. */
export function errorMessage(error: unknown, fallback = '未知错误'): string {
  const message = error instanceof Error ? error.message : ''
  // A browser may remember the failure until the page is reloaded.
  if (CODE_NOT_LOADED.test(message)) return '功能没有载入，请检查网络后刷新页面'
  // The database wraps the browser's error in one of its own, which quotes the name.
  const isFull = error instanceof Error && `${error.name} ${message}`.includes('QuotaExceededError')
  return isFull ? '存储空间不足，请清理后重试' : message || fallback
}
