import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const diagnosticPages = readdirSync(join(import.meta.dirname, 'engine'))
  .filter((file) => /^debug.*\.html$/.test(file))
  .map((file) => `engine/${file}`)

/**
 * Builds the pages for developers, apart from the site: the mock host opens whatever book its URL
 * names, and must never do so on the origin that holds a user's database.
 */
export default defineConfig({
  envPrefix: 'VANTREL_',
  plugins: [react()],
  build: {
    target: 'es2022',
    outDir: '.cache/lab',
    rolldownOptions: { input: ['src/lab/vocab-lab.html', ...diagnosticPages] },
  },
})
