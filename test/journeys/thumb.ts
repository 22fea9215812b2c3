import { test as base, type Locator, type Page } from '@playwright/test'

const PAUSE_MS = 420

const tappedAt = new WeakMap<Page, number>()
let isSlow = false

/** The app takes a second tap at once for a double one, and a script is quicker than any thumb. */
export function tapLikeThumbs(on: Page) {
  const locators: Locator = Object.getPrototypeOf(on.locator('body'))
  if (isSlow) return
  isSlow = true
  const { click } = locators
  locators.click = async function (this: Locator, options) {
    const page = this.page()
    const pause = PAUSE_MS - (Date.now() - (tappedAt.get(page) ?? 0))
    if (pause > 0) await page.waitForTimeout(pause)
    await click.call(this, options)
    tappedAt.set(page, Date.now())
  }
}

export const test = base.extend({
  page: async ({ page }, use) => {
    tapLikeThumbs(page)
    await use(page)
  },
})

/** On a phone that keeps the app's files, hundreds of them, as every real one does. */
export const offlineTest = test.extend({ serviceWorkers: 'allow' })
