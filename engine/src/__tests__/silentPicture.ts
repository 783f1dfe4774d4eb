import { onTestFinished } from 'vitest'
import { cdp } from 'vitest/browser'

/** A picture from the web whose server never answers during the test. */
export async function silentPicture(): Promise<string> {
  const session = cdp() as unknown as { send(method: string, params?: object): Promise<unknown> }
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*/silent.png' }] })
  onTestFinished(() => void session.send('Fetch.disable'))
  return `<img src="${location.origin}/silent.png"/>`
}
