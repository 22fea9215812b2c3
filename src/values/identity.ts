/** What makes this app the boarding-house edition. */
export const appIdentity = {
  application: 'kos',
  businessType: 'KOS',
  productName: 'Dravio Kos',
  tagline: 'Kos, Kontrakan & Apartemen Andalan UMKM Indonesia',
  packageId: 'com.dravio.kos',
  brandColor: '#047857',
  version: '0.3.0',
  businessNameLabel: 'Nama kos',
  preparedItemsHeading: 'Yang langsung disiapkan untuk kos ini',
  recordNoun: 'kontrak',
  expenseExample: 'mis. beli lampu atau gas',
} as const

// The maker's pages; their host is a reserved name until the real one is known.
const site = 'https://dravio.example'
/** Cannot be a mobile number, so that nobody else is written to until the real one is known. */
export const supportWhatsApp = '6280000000000'

export const termsUrl = `${site}/syarat`
export const privacyUrl = `${site}/privasi`
/** Where the public directory stands, as people read it. */
export const directoryHost = new URL(site).host
/** A building's own page there. */
export const directoryUrl = (citySlug: string, slug: string) =>
  `${site}/toko/${encodeURIComponent(citySlug)}/${encodeURIComponent(slug)}`
/** Another cloud, such as a test's, is set when the app is built. */
export const cloudUrl: string = import.meta.env.VITE_CLOUD_URL || 'https://cloud.dravio.example'
/** The public half of the key with which the cloud signs its messages; without one nobody gets any. */
export const pushKey: string | undefined = import.meta.env.VITE_PUSH_KEY || undefined
/** Where the maker publishes new versions of the app. */
export const updateUrl: string =
  import.meta.env.VITE_UPDATE_URL || 'https://download.dravio.example/android/kos'
