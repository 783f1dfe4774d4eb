import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { engineModules } from './scripts/engineModules.ts'
import { pagePolicy } from './scripts/pagePolicy.ts'

export default defineConfig({
  envPrefix: 'VANTREL_',
  plugins: [react(), engineModules(), pagePolicy()],
  build: { target: 'es2022', outDir: 'dist', sourcemap: true },
  worker: { format: 'es' },
})
