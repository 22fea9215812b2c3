/*
 * Checks a listing against the catalog's options and limits and gathers every problem as a field,
 * a code and a message. One entry point hands the same `report` callback to a checker for each
 * part of the form, so issues pile up in call order and no checker stops the next. Most REQUIRED
 * rules hold only for a listed profile, while malformed values are reported for hidden ones too.
 * Nothing is thrown or changed during the check; an error class can carry the finished list.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import { labelOf } from '../../catalog/module-catalog'
import { AppError } from '../../values/app-error'
import { isIndonesiaCode } from '../../values/country'
import { daysInMonth } from '../../values/days'
import { storeCategoryGroupByCode, storeCategoryTypeByCode } from '../categories/store-categories'
import { isInsideIndonesia, isPlausiblePoint } from '../map-point/map-point'
import type { RegionRef } from '../regions/region-pick'
import {
  type DirectoryListing,
  isRegionCode,
  normalizeDirectoryWhatsapp,
  type RegionLevelName,
  regionCodePatterns,
  regionLevels,
} from './directory-listing'

const { limits, serviceModes, classFormats, amenities, locationSources } =
  directoryCatalog.storeCategories

/** `location` is the point on the map; `listed` and `address` stand beside the listing's own. */
export type ListingField = keyof DirectoryListing | 'location' | 'address'

/**
 * `code` is a stable word to tell rules apart, and `message` is the Indonesian text for people.
 * One field may have several issues.
 */
export interface ListingIssue {
  field: ListingField
  code: string
  message: string
}

/** All that is wrong with a listing at once, so that the form can mark every field. */
export class MissingFieldsError extends AppError {
  /**
   * Holds the full list, including several issues for one field, which `problems` can't.
   */
  readonly issues: readonly ListingIssue[]

  constructor(issues: readonly ListingIssue[]) {
    // The first issue speaks for the whole error, so the order of the checks decides which message
    // is shown when there is room for one.
    super('VALIDATION', issues[0]?.message ?? 'Profil tidak valid')
    this.issues = issues
    // With one key for each field, a later issue replaces an earlier one. Three issues on
    // `extraTypes` leave the last message here.
    this.problems = Object.fromEntries(issues.map(({ field, message }) => [field, message]))
  }
}

/**
 * Checkers get this callback instead of the list, so they can add issues but neither read nor
 * remove those of others.
 */
type Report = (field: ListingField, code: string, message: string) => void

/** In the order of the form; a listing that is not shown may still be incomplete. */
export function validateDirectoryListing(
  listing: DirectoryListing,
  locationType: string | null,
): ListingIssue[] {
  const issues: ListingIssue[] = []
  const report: Report = (field, code, message) => issues.push({ field, code, message })
  if (listing.listed && locationType === 'WAREHOUSE') {
    report('listed', 'WAREHOUSE', 'Outlet gudang tidak bisa ditampilkan di peta')
  }
  // These calls set the order of the issues and thereby the first message of an error. A new check
  // belongs where its field stands in the form.
  checkCategories(listing, report)
  checkLength(report, 'name', listing.name, limits.nameMax, 'Nama tampil')
  checkLength(report, 'description', listing.description, limits.descriptionMax, 'Deskripsi')
  checkService(listing, report)
  checkRegions(listing, report)
  checkPlace(listing, report)
  checkContacts(listing, report)
  checkClosing(listing, report)
  return issues
}

function checkCategories(listing: DirectoryListing, report: Report) {
  const { listed, group: groupCode, types, extraTypes } = listing
  const group = storeCategoryGroupByCode(groupCode)
  // An unknown group is wrong even in a hidden listing; an absent one is wrong only when listed.
  if (groupCode && !group) report('group', 'UNKNOWN', `Kategori tidak dikenal: ${groupCode}`)
  else if (listed && !group) report('group', 'REQUIRED', 'Pilih kategori usaha')
  if (listed && types.length === 0) report('types', 'REQUIRED', 'Pilih minimal satu jenis usaha')

  // Shared by both lists, so a type chosen as main and again as extra is found.
  const seen = new Set<string>()
  const checkType = (field: 'types' | 'extraTypes', code: string) => {
    const type = storeCategoryTypeByCode(code)
    const label = type?.label
    // Without a type and a group this compares undefined with undefined and is true. The branches
    // below test `type` and `group` first, so that result is not used.
    const isOfGroup = type?.group === group?.code
    // One issue at most for each code, and the order matters: `inap.kos` as both main and extra
    // type is a DUPLICATE, although it would also be SAME_GROUP. Without a known group the two
    // group rules are skipped.
    if (!type) report(field, 'UNKNOWN', `Jenis usaha tidak dikenal: ${code}`)
    else if (seen.has(code)) report(field, 'DUPLICATE', `${label} dipilih dua kali`)
    else if (group && field === 'types' && !isOfGroup) {
      const message = `${label} bukan bagian dari ${group.label} — pilih di "Juga melayani"`
      report(field, 'NOT_IN_GROUP', message)
    } else if (group && field === 'extraTypes' && isOfGroup) {
      const message = `${label} termasuk ${group.label} — pilih di jenis usaha utama`
      report(field, 'SAME_GROUP', message)
    }
    seen.add(code)
  }
  // Main types go first, so a type that stands in both lists is blamed on `extraTypes`.
  for (const code of types) checkType('types', code)
  // Too many types do not end the check; each of them is still looked at below.
  if (extraTypes.length > limits.extraTypesMax) {
    report('extraTypes', 'TOO_MANY', `"Juga melayani" maksimal ${limits.extraTypesMax} jenis`)
  }
  for (const code of extraTypes) checkType('extraTypes', code)
  checkLength(
    report,
    'categorySuggestion',
    listing.categorySuggestion,
    limits.categorySuggestionMax,
    'Usulan kategori',
  )
}

/** An emoji is one letter, however it is stored. */
function checkLength(
  report: Report,
  field: ListingField,
  text: string | null,
  max: number,
  label: string,
) {
  if (lengthOf(text) > max) report(field, 'TOO_LONG', `${label} maksimal ${max} huruf`)
}

/**
 * Spreading the text counts code points, where `length` would count most emoji twice. Outer spaces
 * are free, and null counts as 0.
 */
const lengthOf = (text: string | null) => [...(text ?? '').trim()].length

type Option = { code: string; label: string }

/**
 * Looks at each entry by itself. ONLINE, ONLINE, X gives a DUPLICATE for the second entry and an
 * UNKNOWN for the third; the first of a repeated pair is not marked.
 */
function checkOptions(
  report: Report,
  field: 'serviceModes' | 'classFormats' | 'amenities',
  { codes, options, label }: { codes: string[]; options: readonly Option[]; label: string },
) {
  for (const [index, code] of codes.entries()) {
    if (!options.some((option) => option.code === code)) {
      report(field, 'UNKNOWN', `${label} tidak dikenal: ${code}`)
    } else if (codes.indexOf(code) < index) {
      report(field, 'DUPLICATE', `${labelOf(options, code)} dipilih dua kali`)
    }
  }
}

function checkService(listing: DirectoryListing, report: Report) {
  checkOptions(report, 'serviceModes', {
    codes: listing.serviceModes,
    options: serviceModes,
    label: 'Cara melayani',
  })
  if (listing.listed && listing.serviceModes.length === 0) {
    report('serviceModes', 'REQUIRED', 'Pilih minimal satu cara melayani')
  }
  checkOptions(report, 'classFormats', {
    codes: listing.classFormats,
    options: classFormats,
    label: 'Format kelas',
  })
  // Extra types count too: a boarding house that also teaches may keep its class formats.
  if (listing.classFormats.length > 0 && !isEducation(listing)) {
    const message = 'Privat / kelompok hanya untuk kategori Pendidikan'
    report('classFormats', 'NOT_EDUCATION', message)
  }
  const { serviceRadiusM, serviceAreas, countryCode } = listing
  // Null means any distance and passes. 0 fails, because the least is 1 m; with a limit of 200000,
  // that value passes and 200001 fails.
  if (serviceRadiusM !== null && !isWithin(serviceRadiusM, 1, limits.serviceRadiusMaxM)) {
    const most = Math.floor(limits.serviceRadiusMaxM / 1000)
    report('serviceRadiusM', 'INVALID', `Jarak layanan 1 m – ${most} km`)
  }
  if (serviceAreas.length > limits.serviceAreasMax) {
    report('serviceAreas', 'TOO_MANY', `Area layanan maksimal ${limits.serviceAreasMax}`)
  }
  // The country decides what an area is: a region code such as "32" in Indonesia, a 24-digit hex
  // id abroad. After a change of country the old entries therefore turn INVALID.
  const isArea = isIndonesiaCode(countryCode) ? isRegionCode : isRegionId
  for (const [index, code] of serviceAreas.entries()) {
    if (!isArea(code)) report('serviceAreas', 'INVALID', `Kode wilayah tidak valid: ${code}`)
    else if (serviceAreas.indexOf(code) < index) {
      report('serviceAreas', 'DUPLICATE', `Area ${code} dipilih dua kali`)
    }
  }
}

/** Only schools teach alone or in groups. */
export const isEducation = ({
  types,
  extraTypes,
}: Pick<DirectoryListing, 'types' | 'extraTypes'>) =>
  [...types, ...extraTypes].some((code) => storeCategoryTypeByCode(code)?.group === 'belajar')

/**
 * The integer test also turns away NaN, infinity and fractions: an accuracy of 1.5 is not within 0
 * and the maximum.
 */
const isWithin = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most

const isRegionId = (text: string) => /^[0-9a-f]{24}$/.test(text)

/**
 * The words differ because the levels abroad are not Indonesia's. The keys match those of
 * `regionLevels`, so a label can be looked up by level.
 */
const levelLabels = {
  here: {
    region: 'provinsi',
    city: 'kabupaten/kota',
    area: 'kecamatan',
    subarea: 'kelurahan/desa',
  },
  abroad: { region: 'provinsi/negara bagian', city: 'kota', area: 'area', subarea: 'sub-area' },
}

function checkRegions(listing: DirectoryListing, report: Report) {
  const { listed, countryCode } = listing
  // An absent country counts as Indonesia here, so a listed profile without one is also asked for
  // its area.
  const isHere = isIndonesiaCode(countryCode)
  // Capitals are required. "id" is INVALID and is then treated as a foreign country by the rest of
  // the checks.
  if (countryCode && !/^[A-Z]{2}$/.test(countryCode)) {
    report('countryCode', 'INVALID', `Kode negara tidak valid: ${countryCode}`)
  } else if (listed && !countryCode) report('countryCode', 'REQUIRED', 'Pilih negara')

  const labels = levelLabels[isHere ? 'here' : 'abroad']
  // The area is asked for only in Indonesia, and the sub-area in neither case.
  const required: readonly RegionLevelName[] = isHere
    ? ['region', 'city', 'area']
    : ['region', 'city']
  // The region chosen one level up. The loop relies on `regionLevels` running from the widest
  // level to the narrowest.
  let parent: RegionRef | undefined
  for (const [index, level] of regionLevels.entries()) {
    const ref = listing[level]
    // In Indonesia a region needs a code to count as chosen; abroad either a code or an id will
    // do. A reference with only blanks is the same as null.
    const isMissing = !ref || !(ref.code.trim() || (!isHere && ref.id.trim()))
    if (isMissing) {
      if (listed && required.includes(level)) report(level, 'REQUIRED', `Pilih ${labels[level]}`)
      // Forgetting the parent makes a lower level that is still filled in a PARENT_MISMATCH, even
      // in a hidden listing. A missing level does not keep the level above it as parent.
      parent = undefined
      continue
    }
    const above = regionLevels[index - 1]
    const place = { level, ref, parent, label: labels[level], above: above && labels[above] }
    const issues = isHere ? issuesHere(place) : issuesAbroad(place)
    for (const [code, message] of issues) report(level, code, message)
    // Set even when this level had issues, so the next is measured against what was actually
    // chosen. With no province, city 32.73 is reported, but area 32.73.25 still fits its city.
    parent = ref
  }
}

/**
 * What the two region checkers need to judge one level and to name it in a message.
 */
interface Place {
  level: RegionLevelName
  ref: RegionRef
  label: string
  parent: RegionRef | undefined
  /** What the level above is called; the province has none. */
  above: string | undefined
}

/**
 * Returns one issue at most, the first that applies: the form of the code, then its parent, then
 * the id, then the name.
 */
function issuesHere({ level, ref, label, parent, above }: Place): [string, string][] {
  const { id, code, name } = ref
  if (!regionCodePatterns[level].test(code)) {
    return [['INVALID', `Kode ${label} tidak valid: ${code}`]]
  }
  // Codes carry their parents: 32.73 belongs to 32, and 33.74 does not. The added dot makes the
  // match end at a whole part of the code.
  if (above && !(parent && code.startsWith(`${parent.code}.`))) {
    return [['PARENT_MISMATCH', `${name || code} tidak berada di ${above} yang dipilih`]]
  }
  // The phone's own list of regions has no ids.
  if (id && !isRegionId(id)) return [['INVALID', `Id ${label} tidak valid`]]
  // A good code is not enough, as the name has to be there as well.
  return name.trim() ? [] : [['REQUIRED', `Nama ${label} kosong`]]
}

/**
 * Only the presence of a parent can be checked here, since an id does not tell which region it
 * lies in.
 */
function issuesAbroad({ ref, label, parent, above }: Place): [string, string][] {
  const { id, code, name } = ref
  if (above && !parent) {
    return [['PARENT_MISMATCH', `${name || code || id} tidak berada di ${above} yang dipilih`]]
  }
  // A code such as "MY-1" lets the region count as chosen, but without a valid id it is refused
  // here.
  if (!isRegionId(id)) return [['INVALID', `Pilih ${label} dari daftar wilayah`]]
  return name.trim() ? [] : [['REQUIRED', `Nama ${label} kosong`]]
}

function checkPlace(listing: DirectoryListing, report: Report) {
  const { postalCode, countryCode, locationSource, locationAccuracyM } = listing
  const isHere = isIndonesiaCode(countryCode)
  // The untrimmed text decides whether there is anything to check, so a single space gets in,
  // becomes '' and fails the five digits.
  if (postalCode && isHere && !/^\d{5}$/.test(postalCode.trim())) {
    report('postalCode', 'INVALID', 'Kode pos harus 5 angka')
  }
  // The whole group is optional, so a blank text passes abroad. Otherwise it takes 2 to 10
  // characters, with spaces and hyphens only inside: "SW1A 1AA" fits.
  const isPostalCode = /^([A-Za-z0-9][A-Za-z0-9 -]{0,8}[A-Za-z0-9])?$/
  if (postalCode && !isHere && !isPostalCode.test(postalCode.trim())) {
    report('postalCode', 'INVALID', 'Kode pos 2–10 huruf/angka')
  }
  checkLength(report, 'landmark', listing.landmark, limits.landmarkMax, 'Patokan')
  checkPoint(listing, report)
  if (locationSource !== null && !locationSources.includes(locationSource)) {
    report('locationSource', 'UNKNOWN', `Asal titik tidak dikenal: ${locationSource}`)
  }
  // 0 is allowed, unlike for the service radius, and null means that no accuracy is known.
  if (locationAccuracyM !== null && !isWithin(locationAccuracyM, 0, limits.locationAccuracyMaxM)) {
    report('locationAccuracyM', 'INVALID', 'Akurasi GPS tidak valid')
  }
}

/**
 * Reports one issue at most, because the later tests need both numbers and a point that can exist.
 */
function checkPoint(listing: DirectoryListing, report: Report) {
  const { latitudeE6, longitudeE6, serviceModes, listed } = listing
  if (latitudeE6 === null && longitudeE6 === null) {
    // `every` is true for an empty list, so the length is tested too. Only a business that is
    // purely ONLINE may be listed without a point; ONLINE with DELIVERY needs one.
    const isOnline = serviceModes.length > 0 && serviceModes.every((mode) => mode === 'ONLINE')
    if (listed && !isOnline) report('location', 'REQUIRED', 'Isi titik lokasi outlet')
    return
  }
  if (latitudeE6 === null || longitudeE6 === null) {
    return report('location', 'HALF_POINT', 'Isi lintang dan bujur sekaligus')
  }
  // Coordinates are whole millionths of a degree: −6914744 stands for −6.914744. A latitude of
  // 91000000 is out of range, whereas 6914744, with its minus lost, is possible on earth but
  // outside Indonesia. For other countries the point is not compared with the country.
  const isWhole = Number.isInteger(latitudeE6) && Number.isInteger(longitudeE6)
  if (!isWhole || !isPlausiblePoint(latitudeE6, longitudeE6)) {
    const message = 'Titik lokasi tidak masuk akal (lintang −90…90, bujur −180…180)'
    report('location', 'OUT_OF_RANGE', message)
  } else if (isIndonesiaCode(listing.countryCode) && !isInsideIndonesia(latitudeE6, longitudeE6)) {
    const message = 'Titik lokasi di luar Indonesia — periksa lagi lintang & bujurnya'
    report('location', 'OUTSIDE_INDONESIA', message)
  }
}

function checkContacts({ whatsapp, social, amenities: codes }: DirectoryListing, report: Report) {
  // A number of blanks counts as not given and passes.
  if (whatsapp?.trim() && !normalizeDirectoryWhatsapp(whatsapp)) {
    const example = 'contoh: 0812-3456-7890, atau dengan kode negara +60 12-345 6789'
    report('whatsapp', 'INVALID', `No. WhatsApp tidak valid (${example})`)
  }
  // Both accounts and the website report under `social`, so several issues can share that field.
  for (const [key, name] of [['instagram', 'Instagram'] as const, ['tiktok', 'TikTok'] as const]) {
    const handle = social?.[key]?.trim()
    // The @ may be left out and does not count towards the 30 characters. "kos melati" fails
    // because of its space.
    if (handle && !/^@?[A-Za-z0-9._]{1,30}$/.test(handle)) {
      report('social', 'INVALID', `Akun ${name} tidak valid`)
    }
  }
  const website = social?.website?.trim()
  const isAddress = website && /^https?:\/\/[^\s/]+\.[^\s]+$/i.test(website)
  if (website && !(isAddress && lengthOf(website) <= limits.websiteMax)) {
    report('social', 'INVALID', 'Alamat website harus diawali http:// atau https://')
  }
  checkOptions(report, 'amenities', { codes, options: amenities, label: 'Fasilitas' })
}

function checkClosing(
  { tempClosedUntil, tempClosedNote, timezone }: DirectoryListing,
  report: Report,
) {
  // Only the form and the existence of the day are checked, so a date in the past is accepted.
  if (tempClosedUntil && !isCalendarDate(tempClosedUntil)) {
    report('tempClosedUntil', 'INVALID', 'Tanggal tutup sementara tidak valid')
  }
  const noteMax = limits.tempClosedNoteMax
  checkLength(report, 'tempClosedNote', tempClosedNote, noteMax, 'Catatan tutup sementara')
  // Tests the shape, not whether the zone exists: "UTC" and "Asia/Kuala_Lumpur" fit, "Jakarta?"
  // does not.
  const isZone = /^(?:UTC|[A-Za-z]+(?:\/[A-Za-z0-9_+-]+){1,2})$/
  if (timezone?.trim() && !isZone.test(timezone.trim())) {
    report('timezone', 'INVALID', 'Zona waktu tidak valid')
  }
}

/** "2023-02-29" is none. */
function isCalendarDate(text: string) {
  // The first slot is the whole match, which becomes NaN and is skipped. Without a match the list
  // is empty and `day` stays undefined. The pattern limits the month to 01–12 before `daysInMonth`
  // is asked, while a day of 00 or 31 February is caught by the comparison below.
  const [, year, month, day] = /^(\d{4})-(0[1-9]|1[0-2])-(\d{2})$/.exec(text)?.map(Number) ?? []
  return day !== undefined && day >= 1 && day <= daysInMonth(year!, month!)
}
