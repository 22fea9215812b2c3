import { writeFileSync } from 'node:fs'
import { expect } from '@playwright/test'
import { createServer, runnerImport } from 'vite'
import { test } from './thumb'

/** The parts of the app alone, each as its own file. */
async function serveParts(cacheDir: string) {
  const server = await createServer({
    configFile: false,
    logLevel: 'error',
    cacheDir,
    server: { port: 0, hmr: false },
    optimizeDeps: { noDiscovery: true },
  })
  await server.listen()
  return server
}

test('the reader that comes with the app finds a printed sticker before the camera', async ({
  playwright,
}, info) => {
  const { module } = await runnerImport<typeof import('./sticker-film')>(
    './test/journeys/sticker-film.ts',
    { configFile: false, logLevel: 'error' },
  )
  const film = info.outputPath('camera.y4m')
  writeFileSync(film, Buffer.from(module.film, 'base64'))
  const server = await serveParts(info.outputPath('parts'))
  const browser = await playwright.chromium.launch({
    ...info.project.use.launchOptions,
    args: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
    ],
  })
  try {
    const page = await browser.newPage()
    const home = server.resolvedUrls!.local[0]!
    const strangers: string[] = []
    page.on('request', (request) => {
      if (!request.url().startsWith(home)) strangers.push(request.url())
    })
    await page.route(`${home}camera`, (route) =>
      route.fulfill({ contentType: 'text/html', body: '<video muted></video>' }),
    )
    await page.goto(`${home}camera`)
    const code = await page.evaluate(async () => {
      // Where the browser has a reader of its own, it steps aside.
      Object.assign(window, { BarcodeDetector: undefined })
      const scanner = '/src/platform/scanner.ts'
      const { scanCode } = (await import(scanner)) as typeof import('../../src/platform/scanner')
      return scanCode(document.querySelector('video')!, ['qr_code'], new AbortController().signal)
    })
    expect(code).toBe(module.filmedCode)
    expect(strangers).toEqual([])
  } finally {
    await browser.close()
    await server.close()
  }
})
