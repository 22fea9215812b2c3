import type { BrowserContext } from '@playwright/test'
import type { StandInCloud } from '../cloud/cloud'

/** What the app sends to the cloud is answered in this process. */
export const reach = (cloud: StandInCloud, phone: BrowserContext) =>
  phone.route(/^https:\/\/(cloud|download)\.dravio\.example\//, async (route) => {
    const request = route.request()
    const body = request.postDataBuffer()
    try {
      const answer = await cloud.answer(
        new Request(request.url(), {
          method: request.method(),
          headers: await request.allHeaders(),
          ...(body && { body: new Uint8Array(body) }),
        }),
      )
      await route.fulfill({
        status: answer.status,
        headers: Object.fromEntries(answer.headers),
        body: Buffer.from(await answer.arrayBuffer()),
      })
    } catch {
      await route.abort()
    }
  })
