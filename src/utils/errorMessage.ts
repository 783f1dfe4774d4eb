/** The message of a caught error, or `fallback` when it has none. */
export function errorMessage(error: unknown, fallback = '未知错误'): string {
  return (error instanceof Error && error.message) || fallback
}
