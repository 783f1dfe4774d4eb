import { buildSite, installPackages, ROOT, requireNode, run } from './prepare.mjs'

requireNode()
installPackages()
buildSite()
const { status } = run(process.execPath, ['--import', 'tsx', 'server/main.ts'], { cwd: ROOT })
process.exit(status ?? 0)
