/**
 * Always rejects, never throwing synchronously, so callers must await or catch it.
 */
export async function makePDF(): Promise<never> {
  throw new Error('PDF not supported in this lite build')
}
