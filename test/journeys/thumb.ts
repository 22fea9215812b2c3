import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, type Locator, type Page } from '@playwright/test'

const PAUSE_MS = 420

const tappedAt = new WeakMap<Page, number>()
let isSlow = false

/** The app takes a second tap at once for a double one, and a script is quicker than any thumb. */
export function tapLikeThumbs(on: Page) {
  const locators: Locator = Object.getPrototypeOf(on.locator('body'))
  if (isSlow) return
  isSlow = true
  for (const way of ['click', 'dblclick'] as const) {
    const tap = locators[way]
    locators[way] = async function (this: Locator, options) {
      const page = this.page()
      const pause = PAUSE_MS - (Date.now() - (tappedAt.get(page) ?? 0))
      if (pause > 0) await page.waitForTimeout(pause)
      await tap.call(this, options)
      tappedAt.set(page, Date.now())
    }
  }
}

export const test = base.extend({
  // On disk, as on a phone: in a private window each write of the database takes sixty times as long.
  context: async ({ playwright, baseURL, permissions, serviceWorkers }, use, { project }) => {
    const folder = await mkdtemp(join(tmpdir(), 'phone-'))
    const context = await playwright.chromium.launchPersistentContext(folder, {
      ...project.use,
      baseURL,
      permissions,
      serviceWorkers,
    })
    await use(context)
    await context.close()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  page: async ({ context }, use) => {
    const page = context.pages()[0]!
    tapLikeThumbs(page)
    await use(page)
  },
})

/** On a phone that keeps the app's files, hundreds of them, as every real one does. */
export const offlineTest = test.extend({ serviceWorkers: 'allow' })
