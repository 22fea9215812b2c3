import { availableParallelism } from 'node:os'
import { defineConfig, devices } from '@playwright/test'

const port = Number(process.env.JOURNEY_PORT ?? 4273)

export default defineConfig({
  testDir: 'test/journeys',
  globalSetup: './test/journeys/make-databases.ts',
  fullyParallel: true,
  // Each has a browser of several processes.
  workers: Math.ceil(availableParallelism() / 2),
  reporter: 'list',
  // Wide, for busy machines.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  use: {
    ...devices['Pixel 5'],
    viewport: { width: 360, height: 740 },
    baseURL: `http://localhost:${port}`,
    locale: 'id-ID',
    timezoneId: 'Asia/Jakarta',
    // To keep all files on the phone takes long, and their requests would pass by a test's own answers.
    // Journeys that need it use `offlineTest`.
    serviceWorkers: 'block',
    launchOptions: { executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium' },
    screenshot: 'only-on-failure',
  },
  webServer: {
    command: `node node_modules/vite/bin/vite.js preview --bypass-lock --strictPort --port ${port}`,
    port,
    reuseExistingServer: false,
  },
})
