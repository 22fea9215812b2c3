import { shareFile } from '../platform/share'
import { askConfirmation } from './confirm'

/**
 * For files that are meant to leave the phone. Where the browser only downloads them, people are told
 * where they are and how to send them on.
 */
export async function sendFile(...args: Parameters<typeof shareFile>) {
  if ((await shareFile(...args)) !== 'downloaded') return
  const [{ name }] = args
  void askConfirmation({
    title: 'File tersimpan di HP ini',
    text: `${name} ada di folder Download.

Supaya aman, kirim juga ke luar HP: buka Google Drive atau WhatsApp, pilih unggah file atau lampirkan dokumen, lalu pilih file itu.`,
    yes: 'Mengerti',
    no: null,
    testId: 'file-downloaded-ok',
  })
}
