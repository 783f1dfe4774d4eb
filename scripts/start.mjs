import { spawn } from 'node:child_process'
import { buildSite, installPackages, ROOT, requireNode } from './prepare.mjs'

requireNode()
installPackages()
buildSite()
const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
  cwd: ROOT,
  stdio: 'inherit',
})
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => server.kill(signal))
}
server.on('exit', (code) => process.exit(code ?? 0))
