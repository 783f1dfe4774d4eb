import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { giveUp, run, runPackage } from './prepare.mjs'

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

/** Finds a Chromium, or installs Debian's when that is possible, or the one that Playwright brings. */
export function installChromium() {
  if (findChromium()) return
  console.log('Installing Chromium …')
  if (process.getuid?.() === 0 && run('apt-get', ['--version'], { stdio: 'ignore' }).status === 0) {
    const environment = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
    run('apt-get', ['update', '-qq'], environment)
    run(
      'apt-get',
      [
        'install',
        '-y',
        '-qq',
        '--no-install-recommends',
        'chromium-headless-shell',
        'fonts-noto-cjk',
      ],
      environment,
    )
    if (findChromium()) return
  }
  if (runPackage('playwright', ['install', 'chromium']).status !== 0) {
    giveUp('No Chromium was found or could be installed: name one in CHROME_PATH, then try again.')
  }
}
