/*
 * Checks the wording of house rules and the order in which their sources override each other. The
 * wording tests need no database: they merge plain objects and compare sentences. The last test
 * stores rules for a building and a room type, then reads the merged result back for a room.
 */
import { expect, test } from 'vitest'
import { testStore } from '../../../test/store'
import { newRow } from '../../db/ids'
import { insertRow } from '../../db/rows'
import { currentLocationId } from '../../store/locations'
import { writeSetting } from '../../store/settings'
import type { JsonObject } from '../../values/json'
import { effectiveHouseRules, houseRuleSentences, mergeHouseRules } from './house-rules'

/**
 * The room type stays empty here, so the rules act as those of a building, with the gender rule of
 * a room on top.
 */
const sentences = (rules: JsonObject = {}, genderRule?: string) =>
  houseRuleSentences(mergeHouseRules(rules, {}, genderRule))

const usual = [
  'Kos campur (pria dan wanita).',
  'Dilarang merokok di kamar. Merokok hanya di luar kamar.',
  'Tidak boleh membawa hewan.',
  'Tamu boleh menginap, paling lama 3 malam berturut-turut dan 7 malam per bulan.',
]

// Visiting hours need both ends, so guestFrom alone adds no sentence.
test('tells the default rules in four sentences', () => {
  expect(sentences()).toEqual(usual)
  // Damaged lists and nulls count as not set.
  expect(sentences({ gender: null, extra: 'x', petKinds: 3, guestFrom: '08:00' })).toEqual(usual)
})

// A row names just the sentences that its rules add to or change from the usual four.
test.each<[JsonObject, string[]]>([
  [{ couples: true }, ['Pasutri boleh, bawa buku nikah atau KK saat masuk.']],
  [{ smoking: 'NO' }, ['Dilarang merokok di seluruh area kos.']],
  [{ smoking: 'YES' }, ['Boleh merokok.']],
  [{ pets: 'SOME' }, ['Boleh membawa hewan.']],
  [
    { pets: 'SOME', petKinds: ['kucing', 'ikan'], petFeeIdr: 50_000 },
    ['Boleh membawa hewan: kucing, ikan. Biaya hewan Rp50.000/bulan.'],
  ],
  [
    { pets: 'YES', petKinds: ['kucing'], petFeeIdr: 25_000 },
    ['Boleh membawa hewan. Biaya hewan Rp25.000/bulan.'],
  ],
  [{ guestFrom: '08:00', guestTo: '21:30' }, ['Jam bertamu 08.00 sampai 21.30.']],
  [{ guestOpposite: 'RUANG_TAMU' }, ['Tamu lawan jenis hanya di ruang tamu.']],
  [{ gender: 'WANITA', overnight: 'NO' }, ['Kos khusus wanita.', 'Tamu tidak boleh menginap.']],
  [
    { gender: 'WANITA', overnightPriceIdr: 40_000, overnightPer: 'UNIT' },
    [
      'Kos khusus wanita.',
      'Tamu boleh menginap dengan biaya Rp40.000 per kamar per malam, paling lama 3 malam berturut-turut dan 7 malam per bulan.',
      'Tamu pria tidak boleh menginap.',
    ],
  ],
  [{ gate: '22:00' }, ['Gerbang tutup jam 22.00. Pulang lewat jam itu, hubungi penjaga.']],
  [
    { cooking: 'SOME', cookingTools: ['rice cooker', 'ketel'], sharedKitchen: true },
    ['Masak di kamar hanya dengan rice cooker, ketel.', 'Ada dapur bersama.'],
  ],
  [{ cooking: 'SOME' }, ['Masak di kamar hanya dengan alat tertentu.']],
  [{ extra: [' Sandal di rak ', '', 'Jaga kebersihan!'] }, ['Sandal di rak.', 'Jaga kebersihan!']],
])('%o reads as it should', (rules, expected) => {
  // Drops the usual sentences first: { pets: 'SOME' } leaves "Boleh membawa hewan." and nothing
  // else.
  expect(sentences(rules).filter((sentence) => !usual.includes(sentence))).toEqual(expected)
})

// PUTRA sets gender to PRIA and couples to false after the building's rules, so couples: true
// loses. With one gender, the sentence about overnight guests of the other appears too.
test('a room for men in a building for couples takes no couples', () => {
  const told = sentences({ couples: true }, 'PUTRA')
  expect(told[0]).toBe('Kos khusus pria.')
  expect(told.join()).not.toContain('Pasutri')
  expect(told).toContain('Tamu wanita tidak boleh menginap.')
})

test('a room type changes only the rules that it sets', async () => {
  const { db } = await testStore()
  const location_id = currentLocationId(db) as string
  writeSetting(db, 'kos', {
    buildings: { [location_id]: { rules: { pets: 'YES', smoking: 'NO', gate: '22:00' } } },
  })
  // The null for pets means "not set" and must let the building's YES through, while smoking
  // replaces the building's NO.
  const type = { ...newRow(), name: 'Deluxe', rules_json: '{"smoking":"YES","pets":null}' }
  insertRow(db, 'kos_unit_types', type)
  // A function, so that a later call reads the database again after the room type has changed.
  const ofRoom = () =>
    effectiveHouseRules(db, { location_id, type_id: type.id, gender_rule: 'PASUTRI' })

  // Without a room, the rules stored for the current building still apply.
  expect(effectiveHouseRules(db)).toMatchObject({ smoking: 'NO', pets: 'YES', gate: '22:00' })
  expect(ofRoom()).toMatchObject({ smoking: 'YES', pets: 'YES', gate: '22:00', couples: true })
  // Unreadable JSON counts as no rules of the type, so smoking goes back from YES to the
  // building's NO.
  db.execute("UPDATE kos_unit_types SET rules_json = '{'")
  expect(ofRoom()).toMatchObject({ smoking: 'NO', pets: 'YES' })
})
