import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin, Rolldown } from 'vite'
import { joinNotices, packageLicence } from './packageLicence.ts'

const PACKAGE_FOLDER = /^.*\/node_modules\/(?:@[^/]+\/)?[^/]+(?=\/)/
/** Small helpers that the build tools put into a bundle. */
const BUILD_TOOL = /^\0(vite|rolldown)\//

interface ShippedNotices {
  /** What the file begins with. */
  preface: string
  /** Packages whose data no module of the bundle shows. */
  dataPackages?: string[]
}

/**
 * Writes the licences of all packages in a bundle to its NOTICES.txt. Workers are bundles of their own
 * and need the second plugin.
 */
export function licenceNotices({ preface, dataPackages = [] }: ShippedNotices) {
  const folders = new Set(dataPackages.map(installedPackage))

  function addPackages(bundle: Rolldown.OutputBundle): void {
    for (const part of Object.values(bundle)) {
      for (const file of part.type === 'chunk' ? part.moduleIds : part.originalFileNames) {
        const folder = packageFolderOf(file)
        if (folder) folders.add(folder)
      }
    }
  }

  const notices: Plugin = {
    name: 'vantrel-licence-notices',
    apply: 'build',
    generateBundle: {
      // After the plugins that add fonts and books.
      order: 'post',
      handler(_options, bundle) {
        addPackages(bundle)
        const licences = [...folders].map(packageNotice).sort()
        const source = joinNotices([`${preface}\n`, ...licences])
        this.emitFile({ type: 'asset', fileName: 'NOTICES.txt', source })
      },
    },
  }
  const ofWorkers = (): Plugin => ({
    name: 'vantrel-worker-licences',
    generateBundle: (_options, bundle) => addPackages(bundle),
  })
  return { notices, ofWorkers }
}

function installedPackage(name: string): string {
  return join(import.meta.dirname, '..', 'node_modules', name)
}

function packageFolderOf(file: string): string | undefined {
  const [, tool] = BUILD_TOOL.exec(file) ?? []
  if (tool) return installedPackage(tool)
  return PACKAGE_FOLDER.exec(file.replace('\0', ''))?.[0]
}

function packageNotice(folder: string): string {
  const { name, version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return `${name} ${version}\n\n${packageLicence(folder)}\n`
}
