import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

// The headless shell is the same engine without a window's parts, at half the cost.
const NAMES = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'chrome',
]
const APPLICATIONS = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
]

/**
 * The Chromium to test with: the one named in CHROME_PATH, else one installed on this machine.
 * @returns {string | undefined} undefined leaves the choice to Playwright's own browser
 */
export function findChromium() {
  const named = process.env.CHROME_PATH
  if (named) return named
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const candidates = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...candidates, ...APPLICATIONS].find((path) => existsSync(path))
}
