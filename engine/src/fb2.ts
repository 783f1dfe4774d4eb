/**
 * Fails every call through a rejected promise, never a synchronous throw.
 */
export async function makeFB2(): Promise<never> {
  throw new Error('FB2 not supported in this lite build')
}
