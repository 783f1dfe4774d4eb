import { onTestFinished } from 'vitest'
import { tellBrowser } from '../../../tests/fixtures/tellBrowser'

/** A picture from the web whose server never answers during the test. */
export async function silentPicture(): Promise<string> {
  await tellBrowser('Fetch.enable', { patterns: [{ urlPattern: '*/silent.png' }] })
  onTestFinished(() => tellBrowser('Fetch.disable'))
  return `<img src="${location.origin}/silent.png"/>`
}
