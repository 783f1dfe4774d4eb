import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'
import { liveAtNoon } from './tests/noonZone'

// Every worker process reads this file again, so the port is kept in the environment.
// It lies below those that the system hands out to outgoing connections.
process.env.JOURNEY_PORT ??= String(20_000 + Math.floor(Math.random() * 10_000))
const port = process.env.JOURNEY_PORT
const timezoneId = liveAtNoon()

/** Whole journeys through the built site, served together with the stand-in server. */
export default defineConfig({
  testDir: 'tests/journeys',
  testMatch: '*.journey.ts',
  outputDir: '.cache/journeys',
  fullyParallel: true,
  workers: 4,
  // The limits only end a journey that hangs: a busy machine takes many times as long as a quiet one.
  timeout: 240_000,
  expect: { timeout: 30_000 },
  forbidOnly: Boolean(process.env.CI),
  use: {
    baseURL: `http://localhost:${port}`,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId,
    // As long as the app itself waits for the dictionary.
    actionTimeout: 60_000,
    // Recording a trace doubles a journey's cost; ask for one with `--trace on`.
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: findChromium() },
  },
  webServer: {
    command: 'node --import tsx server/main.ts --for-tests',
    url: `http://localhost:${port}`,
    env: { PORT: port },
  },
})
