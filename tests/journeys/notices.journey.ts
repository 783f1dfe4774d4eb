/*
 * Compares the packages named in the source maps of two script folders with the entries of the
 * notices served for each.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from '@playwright/test'

const SITE = join(import.meta.dirname, '../../dist')

/** The packages in the scripts of a folder, by their source maps. */
function packagesIn(folder: string): Set<string> {
  const scripts = readdirSync(join(SITE, folder), { recursive: true, encoding: 'utf8' })
  const sources = scripts
    .filter((file) => file.endsWith('.js.map'))
    .flatMap((file) => JSON.parse(readFileSync(join(SITE, folder, file), 'utf8')).sources)
  return new Set(
    sources.flatMap((source) => /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(source)?.[1] ?? []),
  )
}

test('the built site carries the licence of every package in its scripts', async ({ request }) => {
  for (const [scripts, notices] of [
    ['assets', '/NOTICES.txt'],
    ['tessary-js', '/tessary-js/NOTICES.txt'],
  ] as const) {
    const text = await (await request.get(notices)).text()
    // An entry counts if a name, a numeric version, an empty line and some text follow one
    // another.
    const licensed = text
      .split(/^-{80}$/m)
      .map((notice) => /^\s*(\S+) [\d.]+\n\n./.exec(notice)?.[1])
    const packages = packagesIn(scripts)
    // An empty set would pass the next check, whatever the notices say.
    expect(packages.size).toBeGreaterThan(3)
    expect(licensed).toEqual(expect.arrayContaining([...packages]))
  }
})
