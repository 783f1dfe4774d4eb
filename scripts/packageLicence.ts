import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const LICENCE_FILE = /^(licen[cs]e|copying|notice)(\.|$)/i
/** Vite's own licence is followed by those of its parts that run while building. */
const BUILD_TIME_LICENCES = /\n# Licenses of bundled dependencies\n.*/s

/** What an installed package wants every copy of it to carry: its licence, and a notice if it has one. */
export function packageLicence(folder: string): string {
  const files = readdirSync(folder).filter((file) => LICENCE_FILE.test(file))
  if (files.length === 0) throw new Error(`The package in ${folder} has no licence file.`)
  return files
    .sort()
    .map((file) => readFileSync(join(folder, file), 'utf8').replace(BUILD_TIME_LICENCES, '').trim())
    .join('\n\n')
}

export function joinNotices(notices: string[]): string {
  return notices.join(`\n${'-'.repeat(80)}\n\n`)
}
