import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { builtReaderPage } from './scripts/builtReaderPage.ts'
import { findChromium } from './scripts/chromium.mjs'
import { demoBooks } from './scripts/demoBooks.ts'
import { dictionaryFiles } from './scripts/dictionaryFiles.ts'
import { engineModules } from './scripts/engineModules.ts'
import { readingFonts } from './scripts/readingFonts.ts'
import { standInServer } from './scripts/standInServer.ts'
import { liveAtNoon } from './tests/noonZone.ts'

liveAtNoon()
const tests = '{src,engine,server,scripts}/**/__tests__/**/*'

export default defineConfig({
  envPrefix: 'VANTREL_',
  test: {
    // The limits only end a test that hangs. One computes for 16 s even on a quiet machine, and for
    // minutes on one that has eight times as much to do.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        // Builds the dictionary if need be: tests that run side by side would do so at the same time.
        plugins: [dictionaryFiles()],
        test: {
          name: 'unit',
          environment: 'node',
          include: [`${tests}.test.{ts,tsx}`],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
        },
      },
      {
        extends: true,
        plugins: [
          react(),
          engineModules(),
          builtReaderPage(),
          readingFonts(),
          demoBooks(),
          dictionaryFiles(),
          standInServer({ forTests: true }),
        ],
        // All packages are found before the first test: one found later would reload the page under it.
        optimizeDeps: { entries: ['{src,engine,tests}/**/*.{ts,tsx}'] },
        test: {
          name: 'browser',
          include: [`${tests}.browser.test.{ts,tsx}`],
          setupFiles: ['tests/freshStorage.ts'],
          // After the unit tests: each project takes all cores, and pages need their frames in time.
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: ['--disable-background-networking'],
              },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
    ],
  },
})
