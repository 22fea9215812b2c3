import { isIndonesiaCode } from '../../values/country'
import type { Day } from '../../values/days'
import type { LocationRow } from './directory-listing'

/** How a building stands on the map, in one line of a list. `today` is the business's own day. */
export function directoryListingStatus(row: LocationRow, today: Day) {
  if (row.type === 'WAREHOUSE') return 'Gudang tidak tampil di peta'
  if (row.public_listed === 1) {
    const isClosed = row.temp_closed_until !== null && row.temp_closed_until >= today
    return isClosed ? 'Tampil di peta · tutup sementara' : 'Tampil di peta Dravio'
  }
  const missing = missingForMap(row)
  return missing.length > 0
    ? `Belum tampil · belum ada ${listTextWithAnd(missing)}`
    : 'Belum tampil di peta'
}

function missingForMap(row: LocationRow) {
  // Regions of Indonesia are known by their codes, with or without an id.
  const has = (level: 'region' | 'city' | 'area') => row[`${level}_id`] || row[`${level}_code`]
  const hasRegion =
    has('region') && has('city') && (has('area') || !isIndonesiaCode(row.country_code))
  return [
    !row.public_group && 'kategori',
    !hasRegion && 'wilayah',
    row.latitude_e6 === null && 'titik lokasi',
  ].filter((word) => word !== false)
}

/** "kategori, wilayah & titik lokasi" */
export const listTextWithAnd = (words: readonly string[]) =>
  words.length < 2 ? (words[0] ?? '') : `${words.slice(0, -1).join(', ')} & ${words.at(-1)}`
