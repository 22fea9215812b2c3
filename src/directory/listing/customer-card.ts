/*
 * Builds the four texts of a customer's card from an outlet's data and a listing form, without
 * reading a database or the clock: the day comes in as `today`. Category, address and hours have
 * helpers that fall back to a message when nothing is set, while a blank name gives way to
 * usualName.
 */
import { type Day, parseYmd, shortDateText } from '../../values/days'
import { parseOpeningHours, weekDays } from '../../values/opening-hours'
import { storeCategoryLabel } from '../categories/store-categories'
import type { DirectoryProfile } from './directory-profile'
import type { ListingForm } from './listing-form'

/** A building's card, as customers see it. */
export interface CustomerCard {
  name: string
  category: string
  address: string
  hours: string
}

type Outlet = Pick<
  DirectoryProfile,
  'outletName' | 'businessName' | 'hasSeveralOutlets' | 'openingHoursJson' | 'today'
>

export const customerCard = (outlet: Outlet, form: ListingForm): CustomerCard => ({
  name: form.name.trim() || usualName(outlet),
  category: categoryOf(form),
  address: addressOf(form),
  hours: hoursOf(outlet, form.tempClosedUntil),
})

/** Where the profile gives no name of its own. */
export const usualName = ({ businessName, outletName, hasSeveralOutlets }: Outlet) =>
  hasSeveralOutlets ? `${businessName} · ${outletName}` : businessName

function categoryOf({ types, group }: ListingForm) {
  const code = types[0] ?? group
  return code ? storeCategoryLabel(code) : 'Kategori belum dipilih'
}

/**
 * With hideExact a typed street is ignored, so a missing region gives the message about the region
 * even if there is an address.
 */
function addressOf(form: ListingForm) {
  const region = regionLine(form)
  if (form.hideExact) {
    return region ? `${region} · alamat persis disembunyikan` : 'Wilayah belum dipilih'
  }
  return [form.address.trim(), region].filter(Boolean).join(' · ') || 'Alamat belum diisi'
}

/** "Cibiru, Kota Bandung, Jawa Barat" */
export const regionLine = ({
  subarea,
  area,
  city,
  region,
}: Pick<ListingForm, 'subarea' | 'area' | 'city' | 'region'>) =>
  [subarea, area, city, region]
    .map((level) => level?.name)
    .filter(Boolean)
    .join(', ')

function hoursOf({ openingHoursJson, today }: Outlet, closedUntil: Day | null) {
  // Days are "YYYY-MM-DD" texts, so comparing them as strings follows the calendar.
  if (closedUntil && closedUntil >= today) {
    return `Tutup sementara s/d ${shortDateText(closedUntil)}`
  }
  return todayHoursText(openingHoursJson, today) ?? 'Jam buka belum diatur'
}

/** "Jam buka 08:00–21:00"; undefined: no hours are set. */
export function todayHoursText(openingHoursJson: string | null, today: Day) {
  const week = parseOpeningHours(openingHoursJson)
  if (!week || Object.keys(week).length === 0) return undefined
  // getUTCDay counts from Sunday as 0, weekDays from Monday: Wednesday gives (3 + 6) % 7 = 2,
  // Sunday (0 + 6) % 7 = 6.
  const { key } = weekDays[(parseYmd(today).getUTCDay() + 6) % 7]!
  const hours = week[key]
  // Some day is set at this point, so a day without an entry means closed, not unknown.
  return hours && !hours.closed ? `Jam buka ${hours.open}–${hours.close}` : 'Hari ini libur'
}
