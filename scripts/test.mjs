// Everything that must hold before a change lands. Ends with one line that sums up all runners.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { installChromium } from './chromium.mjs'
import {
  buildSite,
  installPackages,
  prepareDictionaries,
  ROOT,
  requireNode,
  runPackage,
} from './prepare.mjs'

/** @typedef {{ passed: number, failed: number }} Outcome */

const REPORTS = join(ROOT, '.cache', 'test-reports')

requireNode()
installPackages()
installChromium()
prepareDictionaries()
rmSync(REPORTS, { recursive: true, force: true })
mkdirSync(REPORTS, { recursive: true })

const outcomes = [
  step('Types', () => checked(runPackage('tsc', []).status)),
  step('Format and lint', () => checked(runPackage('biome', ['check', '.']).status)),
  step('Unit and browser tests', runVitest),
  step('Journeys', runJourneys),
]
const passed = outcomes.reduce((sum, outcome) => sum + outcome.passed, 0)
const failed = outcomes.reduce((sum, outcome) => sum + outcome.failed, 0)
console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed > 0 || passed === 0 ? 1 : 0)

/** @param {string} title @param {() => Outcome} work */
function step(title, work) {
  console.log(`\n── ${title}`)
  return work()
}

/** @param {number | null} status @returns {Outcome} */
function checked(status) {
  return status === 0 ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 }
}

/** @returns {Outcome} */
function runVitest() {
  const report = join(REPORTS, 'vitest.json')
  const { status } = runPackage('vitest', [
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ])
  const { numPassedTests = 0, numFailedTests = 0 } = readReport(report)
  return counted(numPassedTests, numFailedTests, status)
}

/** @returns {Outcome} */
function runJourneys() {
  if (!buildSite()) return { passed: 0, failed: 1 }
  const report = join(REPORTS, 'journeys.json')
  const { status } = runPackage('playwright', ['test', '--reporter=list,json'], {
    env: { ...process.env, PLAYWRIGHT_JSON_OUTPUT_NAME: report },
  })
  const { expected = 0, flaky = 0, unexpected = 0 } = readReport(report).stats ?? {}
  return counted(expected + flaky, unexpected, status)
}

/**
 * A runner that stopped with an error failed, even when no single test did; so did one that ran nothing.
 * @param {number} passed
 * @param {number} failed
 * @param {number | null} status
 * @returns {Outcome}
 */
function counted(passed, failed, status) {
  const broken = status !== 0 || passed + failed === 0
  return { passed, failed: failed === 0 && broken ? 1 : failed }
}

/** @param {string} file */
function readReport(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
}
