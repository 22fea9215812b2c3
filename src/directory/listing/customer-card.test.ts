/*
 * Checks the texts of the customer's card for one outlet and one complete listing. `card` lays
 * single changes over the form, and the fixed `today` keeps the results independent of the clock.
 */
import { expect, test } from 'vitest'
import { completeListing } from '../../../test/listing'
import { customerCard, todayHoursText } from './customer-card'
import { type ListingForm, listingForm } from './listing-form'

/**
 * 2030-03-06 is a Wednesday, on which the test of the hours below relies.
 */
const outlet = {
  businessName: 'Kos Melati',
  outletName: 'Cimahi',
  hasSeveralOutlets: true,
  openingHoursJson: null,
  today: '2030-03-06',
}

const card = (changes: Partial<ListingForm> = {}, place = outlet) =>
  customerCard(place, { ...listingForm(completeListing, 'Jl. Melati 5'), ...changes })

test('customers read the name, what it is, where, and when it is open', () => {
  expect(card()).toEqual({
    name: 'Kos Melati · Cimahi',
    category: 'Kos & kontrakan',
    address: 'Jl. Melati 5 · Cibiru, Kota Bandung, Jawa Barat',
    hours: 'Jam buka belum diatur',
  })
  expect(card({}, { ...outlet, hasSeveralOutlets: false }).name).toBe('Kos Melati')
  // Without types the label of the group stands in, and the street is left out.
  expect(card({ name: ' Melati ', types: [], hideExact: true })).toMatchObject({
    name: 'Melati',
    category: 'Penginapan',
    address: 'Cibiru, Kota Bandung, Jawa Barat · alamat persis disembunyikan',
  })
})

// The last day still counts as closed; once it is past, the opening hours show again, which are
// unset here.
test.each([
  ['2030-03-06', 'Tutup sementara s/d 6 Mar 2030'],
  ['2030-03-05', 'Jam buka belum diatur'],
])('closed until %s', (tempClosedUntil, hours) => {
  expect(card({ tempClosedUntil }).hours).toBe(hours)
})

test('the hours are those of the day', () => {
  const hours = { open: '22:00', close: '02:00' }
  const week = JSON.stringify({ wed: hours, thu: { ...hours, closed: true } })
  const onDay = (day: string) => todayHoursText(week, day)
  expect(onDay('2030-03-06')).toBe('Jam buka 22:00–02:00')
  // Thursday is marked closed and Friday has no entry: both read as a day off.
  expect([onDay('2030-03-07'), onDay('2030-03-08')]).toEqual(['Hari ini libur', 'Hari ini libur'])
  expect(todayHoursText('{}', '2030-03-06')).toBeUndefined()
})
