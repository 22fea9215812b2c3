import { expect, type Page } from '@playwright/test'
import { StandInCloud } from '../cloud/cloud'
import { reach } from './cloud-line'
import { createStore, openFromHome } from './people'
import { test } from './thumb'

test('an owner reports an error without a network, and follows what the team answers', async ({
  page,
}) => {
  const cloud = new StandInCloud()
  await reach(cloud, page.context())
  // Makes the cloud's calls fail before they do anything. The returned function ends this, and is
  // called once the report is waiting.
  const online = cloud.fail('*', { breaks: 'before' }, { times: 999 })
  await createStore(page)
  await openFromHome(page, 'home-tickets')
  await page.getByTestId('ticket-new').click()
  // The broken picker supplies the error. Its text must turn up in the story by itself, with the
  // category already chosen.
  await breakPicker(page, true)
  await page.getByTestId('ticket-photo').click()
  await page.getByRole('button', { name: 'Laporkan' }).click()

  await expect(page.getByTestId('support-story')).toHaveValue(/^Muncul pesan: .*Pemilih macet/)
  await expect(page.getByTestId('support-cat-APP_ERROR')).toHaveAttribute('aria-pressed', 'true')
  // The report takes a picture through the same picker, so it has to work again first.
  await breakPicker(page, false)
  const chooser = page.waitForEvent('filechooser')
  await page.getByTestId('support-gallery').click()
  await (await chooser).setFiles('public/icon-192.png')
  await expect(page.getByAltText('Gambar 1')).toBeVisible()
  await page.getByTestId('support-diag').click()
  await expect(page.getByTestId('support-diag-text')).toContainText('app: com.dravio.kos')
  // The first try has no phone number and must be stopped with a hint. The second, with a number,
  // is accepted.
  await page.getByTestId('support-send').click()
  await expect(page.getByText('Isi nomor WhatsApp supaya')).toBeVisible()
  await page.getByTestId('support-whatsapp').fill('0812 3456 7890')
  await page.getByTestId('support-send').click()
  await expect(page.getByTestId('support-done-text')).toContainText('akan terkirim otomatis')
  await page.getByTestId('support-done-view').click()
  await expect(page.getByTestId('support-message')).toContainText('1 gambar menunggu dikirim')

  online()
  // Being online again is not announced to the page; it only sees its user return.
  await comeBack(page)
  await expect(page.getByTestId('support-message')).toContainText('1 gambar terkirim')
  const [ticket] = cloud.support.tickets
  const number = ticket!.number
  await openFromHome(page, 'home-tickets')
  cloud.support.answer(number, 'Coba lagi setelah HP dimulai ulang, ya.')
  await comeBack(page)
  await page.getByRole('button', { name: 'Lihat' }).click()
  await page.getByTestId('support-reply').fill('Sudah bisa, terima kasih!')
  await page.getByTestId('support-reply-send').click()
  // The report, the team's answer and the owner's reply make three.
  await expect(page.getByTestId('support-message')).toHaveCount(3)
  await page.getByTestId('support-close').click()
  await expect(page.getByTestId('support-reopen')).toBeVisible()
  await openFromHome(page, 'settings-support')
  await expect(page.getByTestId('support-help-list')).toContainText('1 laporan')

  // A notification can be about a report that this phone does not get.
  await page.evaluate(() => {
    history.pushState({}, '', '/bantuan/laporan/TK-20260101-0001?baru=1')
    dispatchEvent(new PopStateEvent('popstate', { state: {} }))
  })
  await expect(page.getByTestId('support-missing')).toBeVisible()
})

const breakPicker = (page: Page, isBroken: boolean) =>
  page.evaluate((broken) => {
    const picker = HTMLInputElement.prototype as { showPicker: () => void; whole?: () => void }
    // Keeps the real method the first time only. A second call would otherwise take the broken one
    // for the real one, and it could not be put back.
    picker.whole ??= picker.showPicker
    picker.showPicker = broken
      ? () => {
          throw new Error('Pemilih macet')
        }
      : picker.whole
  }, isBroken)

/** Looks at another app, and at this one again. */
const comeBack = (page: Page) =>
  page.evaluate(() => {
    for (const value of ['hidden', 'visible']) {
      // Placed on the document itself, where it hides the browser's own property. It must be
      // configurable, because the second round defines it again.
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })
