/*
 * Saves the listing from store setup and returns the sentence that the owner reads about it. A
 * listing that lacks required fields is saved a second time as unlisted, so the answers are not
 * lost, and the missing fields are named in the sentence. Other errors also end as text, because
 * the store itself already exists by then.
 */
import { resolveCurrentLocationId, singleOrCurrentLocationId } from '../../store/locations'
import type { StoreService } from '../../store/store-service'
import { errorText } from '../../values/app-error'
import type { DirectoryListing } from './directory-listing'
import { type ListingField, MissingFieldsError } from './listing-rules'
import { listTextWithAnd } from './listing-status'
import { saveDirectoryListing } from './save-listing'

/** Keeps what was said about the first building; gives what its owner reads of it. */
export async function saveSetupListing(
  store: StoreService,
  listing: DirectoryListing,
  address: string,
) {
  try {
    // This save runs without await, so it has finished or thrown before the cloud is asked about
    // its token.
    const { listed, problems } = saveListingWithFallback(store, listing, address)
    if (!listed) return `Toko dibuat. ${unlistedText(problems)}`
    return (await store.cloud.needsToken())
      ? 'Toko dibuat. Usaha Anda tampil di peta Dravio setelah akun pemilik tersambung.'
      : 'Toko dibuat. Usaha Anda tampil di peta Dravio.'
  } catch (error) {
    return `Toko dibuat. Profil peta belum tersimpan: ${errorText(error)}`
  }
}

/** What is not yet complete is kept all the same, but not shown. */
function saveListingWithFallback(store: StoreService, listing: DirectoryListing, address: string) {
  const locationId = singleOrCurrentLocationId(store.db) ?? resolveCurrentLocationId(store.db)
  // Only missing fields become a result; any other error goes on to saveSetupListing. The address
  // is passed only for a listing that is to be shown.
  const save = (wanted: DirectoryListing) => {
    try {
      saveDirectoryListing(store, locationId, wanted, wanted.listed ? address : undefined)
      return { listed: wanted.listed, problems: [] }
    } catch (error) {
      if (!(error instanceof MissingFieldsError)) throw error
      return { listed: false, problems: error.issues.map(({ field }) => field) }
    }
  }
  const first = save(listing)
  if (first.problems.length === 0) return first
  const second = save({ ...listing, listed: false })
  // When the second save succeeds, the first result is returned on purpose: its problems tell why
  // the listing is not shown. If the second fails too, its own problems count.
  return second.problems.length > 0 ? second : first
}

/**
 * Several fields share one word, since the owner fills them in with a single choice.
 */
const missingListingFieldLabels: Partial<Record<ListingField, string>> = {
  group: 'kategori',
  types: 'jenis usaha',
  region: 'wilayah',
  city: 'wilayah',
  area: 'wilayah',
  countryCode: 'wilayah',
  location: 'titik lokasi',
  serviceModes: 'cara melayani',
}

function unlistedText(problems: readonly ListingField[]) {
  // The set removes repeated words: region, city and location give "wilayah" and "titik lokasi". A
  // field without a label counts as "isian lain".
  const words = new Set(problems.map((field) => missingListingFieldLabels[field] ?? 'isian lain'))
  const missing =
    words.size > 0 ? `belum ada ${listTextWithAnd([...words])}` : 'profil belum lengkap'
  return `Belum tampil di peta: ${missing}. Lengkapi di Pengaturan → Profil kos & kuitansi.`
}
