/*
 * Gives the user Indonesian text for a GPS problem: one message for every kind, and for two of
 * them a second text with the way to the right phone or browser setting.
 */
import { appIdentity } from '../../values/identity'
import type { GpsProblem } from './gps-fix'

/** What went wrong, and what helps. */
export const gpsProblemTexts: Record<GpsProblem, string> = {
  denied:
    'Izin lokasi tidak diberikan. Tekan lagi lalu pilih "Izinkan" agar titik outlet bisa diambil dari GPS.',
  deniedForever:
    'Izin lokasi untuk aplikasi ini dimatikan. Buka Pengaturan HP → Izin → Lokasi, lalu pilih "Izinkan hanya saat aplikasi digunakan".',
  serviceOff: 'Lokasi (GPS) di HP ini mati. Nyalakan lokasi, lalu tekan lagi.',
  timeout:
    'GPS belum mendapat sinyal. Pindah ke dekat pintu toko atau ke luar ruangan, lalu coba lagi.',
  failed: 'Lokasi HP tidak bisa dibaca. Tempel tautan Google Maps sebagai gantinya.',
}

/** A page can't open the phone's settings: it says where they are. */
export function wayToGpsSettings(problem: GpsProblem, isInstalled: boolean) {
  if (problem === 'serviceOff') {
    return 'Caranya: geser layar dari atas ke bawah, lalu ketuk ikon Lokasi.'
  }
  // The remaining problems have no setting to point at, so callers must be ready for undefined.
  // Only a lasting refusal depends on how the app runs: installed, the permission sits under the
  // app's own name, in a browser under the page's.
  if (problem !== 'deniedForever') return undefined
  return isInstalled
    ? `Caranya: Pengaturan HP → Aplikasi → ${appIdentity.productName} → Izin → Lokasi.`
    : 'Di browser: ketuk ikon di kiri alamat halaman → Izin → Lokasi.'
}
