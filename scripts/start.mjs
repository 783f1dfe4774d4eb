/*
 * Prepares the packages and the site, then runs the server as a child process, passing stop
 * signals on and ending with the child's exit code.
 */
import { spawn } from 'node:child_process'
import { buildSite, giveUp, installPackages, ROOT, requireNode } from './prepare.mjs'

requireNode()
installPackages()
if (!buildSite()) giveUp('The site could not be built: the lines above say why.')
const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
  cwd: ROOT,
  stdio: 'inherit',
})
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => server.kill(signal))
}
server.on('exit', (code) => process.exit(code ?? 0))
