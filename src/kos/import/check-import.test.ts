/*
 * Runs the import of rooms and tenants against a fresh store: what check tells of each row and of
 * the whole sheet, that apply refuses what check refuses, and from which day a tenant is billed.
 * Every test starts with the same four rooms on 10 March 2026, and the expected texts and days
 * rest on both; a test that needs another day moves the clock itself. Cells come from plain
 * objects through importSheet, or as CSV and workbook bytes that go through the real reader.
 * Errors and notes are mostly compared as whole lists, so their order counts too.
 */
import { strFromU8, strToU8, unzipSync } from 'fflate'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { payInFull, setMoment } from '../../../test/bills'
import { csvSheet, type ImportedCells, importSheet } from '../../../test/import-sheet'
import { newLease } from '../../../test/leases'
import { addRoom, addRoomType } from '../../../test/rooms'
import { addStaff, signInAs, type TestApp, testStore } from '../../../test/store'
import { readImportSheet } from '../../data_io/import-reader'
import { writeZip } from '../../data_io/zip-writer'
import { setAppClock } from '../../db/clock'
import type { Delivery } from '../../printing/delivery'
import { daysBetween, isDay } from '../../values/days'
import { firstBillDate } from './first-bill-date'

let app: TestApp

beforeEach(async () => {
  setMoment('2026-03-10T03:00:00Z')
  app = await testStore()
  // The key is the number of months: 1,000,000 for one month, the sum that comes back in the notes
  // on rent.
  const typeId = addRoomType(app, { prices_json: '{"1":1000000}' })
  // A1 is free and has a price, so a row for it fails only by what a case puts into it.
  addRoom(app, { code: 'A1', type_id: typeId })
  // A2 is taken since 5 January. The expected texts below know its tenant as Sari Wijaya, with the
  // number 081234567890.
  const lease = newLease(addRoom(app, { code: 'A2', type_id: typeId }), { startOn: '2026-01-05' })
  app.core.leases.create(lease)
  addRoom(app, { code: 'A3', type_id: typeId, status: 'PERBAIKAN' })
  // Without a type there is no price: the case of the room without a price needs this.
  addRoom(app, { code: 'A4' })
})
// The clock is set for the whole module, so it is given back at the end.
afterAll(() => setAppClock(undefined))

const check = async (...rooms: ImportedCells[]) =>
  app.core.kosImport.check(await importSheet(...rooms))

/**
 * Who comes on the 31st meets the short months: the rent of February falls on the 28th.
 */
const tenant = { nama_penghuni: 'Budi Santoso', hp: '0813-1111-2222', tanggal_masuk: '31/01/2026' }
const budi = { kamar: 'A1', ...tenant }

test('columns are known by other names, and unknown ones are passed over', async () => {
  const read = (text: string) => readImportSheet(new TextEncoder().encode(text), 'kos.csv')
  // The dot and the star in the titles do not keep the columns from being known.
  const file = await read('No. Kamar;HP*;Catatan;unit\nA1;;;B7\n')
  expect(app.core.kosImport.check(file)).toEqual({
    rows: [{ number: 2, title: 'Baris 2 · Kamar A1', errors: [], notes: ['Kamar sudah ada'] }],
    messages: ['Kolom "Catatan" tidak dikenal, dilewati'],
    rowsWithErrors: 0,
    isReady: true,
    hasNew: false,
    canTakeBack: true,
  })
  const titled = await read('Kos Melati;;\nPer Maret 2026\n\nNama;Kamar;HP\n;A1;\n')
  expect(app.core.kosImport.check(titled)).toMatchObject({
    rows: [{ number: 5, title: 'Baris 5 · Kamar A1', errors: [] }],
    messages: [],
  })
  // Who has both pays what stands under the usual name.
  const both = await read('Kamar;Harga Kamar;Sewa\nA1;1.200.000;1.100.000\n')
  expect(app.core.kosImport.check(both)).toMatchObject({
    rows: [{ notes: ['Kamar sudah ada', 'Harga sewa tetap Rp1.000.000 per bulan'] }],
    messages: ['Kolom "Harga Kamar" tidak dikenal, dilewati'],
  })
  // The word Kamar stands in a row of data here, and must not turn that row into the titles.
  const noRooms = await read('Nama;Jenis\nBudi;Kamar\nEka;VIP\n')
  expect(() => app.core.kosImport.check(noRooms)).toThrow('Kolom "kamar" wajib ada di baris judul')
  // Titles without any row raise no error, but there is nothing to apply.
  expect(app.core.kosImport.check(await read('kamar;hp\n')).isReady).toBe(false)
})

/**
 * One more than the longest limit in the case of long texts, the 120 letters of a tenant's name,
 * and so beyond the others too.
 */
const long = 'x'.repeat(121)

// Each case holds a title, the cells of one row and all errors it must give, in order. For the
// lease that is over: one month from 31 January ends on 27 February, as the next would begin on
// the 28th, and today is 10 March. For the rent asked for twice: who came on 8 August and paid
// until December is billed from 8 January, so a debt of 2,000,000 looks like the two months that
// are billed anyway.
test.each<[string, ImportedCells, string[]]>([
  ['no code', { lantai: 1, jenis_kamar: 'Standar' }, ['Kode kamar kosong']],
  ['a long code', { kamar: 'A'.repeat(21) }, ['Kode kamar maksimal 20 huruf']],
  ['a code that would carry a floor', { kamar: 'B|2' }, ['Kode kamar tidak boleh memakai tanda |']],
  [
    'long texts',
    { ...budi, jenis_kamar: long, nomor_meter_token: long, nama_penghuni: long, nama_wali: long },
    [
      'Jenis kamar terlalu panjang (121 huruf, maks. 60)',
      'Nomor meter terlalu panjang (121 huruf, maks. 30)',
      'Nama penghuni terlalu panjang (121 huruf, maks. 120)',
      'Nama wali terlalu panjang (121 huruf, maks. 80)',
      'Nomor HP wali wajib diisi bila ada nama wali',
    ],
  ],
  [
    'a new type without a price',
    { kamar: 'B1', jenis_kamar: 'VIP', harga_bulanan: 0 },
    ['Isi harga bulanan untuk jenis kamar baru "VIP"'],
  ],
  [
    'nothing of a tenant but the name',
    { kamar: 'A1', nama_penghuni: 'Budi' },
    ['Nomor HP penghuni wajib diisi', 'Tanggal masuk wajib diisi'],
  ],
  ['a strange time', { ...budi, lama_sewa: 2 }, ['Lama sewa hanya 0, 1, 3, 6, atau 12 bulan']],
  ['a long time', { ...budi, lama_sewa: 13 }, ['Lama sewa harus 0–12']],
  [
    'a day to come',
    { ...budi, tanggal_masuk: '11/03/2026' },
    ['Tanggal masuk sesudah hari ini. Catat lewat Tanda jadi.'],
  ],
  [
    'a lease that is over',
    { ...budi, lama_sewa: 1 },
    ['Kontrak sudah habis 27 Feb 2026. Isi tanggal masuk perpanjangan terakhir, atau lama sewa 0.'],
  ],
  [
    'a debt in a time paid ahead',
    { ...budi, lama_sewa: 6, tunggakan_awal: 1 },
    ['Tunggakan awal untuk kontrak lebih dari 1 bulan belum bisa diimpor. Catat lewat tagihan.'],
  ],
  [
    'a debt that no bill would carry',
    {
      ...budi,
      tanggal_masuk: '01/03/2026',
      lama_sewa: 1,
      sudah_bayar_sampai: '03/2026',
      tunggakan_awal: 50_000,
    },
    [
      'Tunggakan awal tidak punya tagihan: kontrak 1 bulan ini sudah lunas. Isi lama sewa 0, atau kosongkan tunggakannya.',
    ],
  ],
  [
    'a meter beyond its digits',
    { ...budi, meteran_listrik: 1_000_000_000 },
    ['Meteran listrik terlalu besar'],
  ],
  [
    'a guardian without a name',
    { ...budi, hp_wali: '081322223333' },
    ['Isi nama wali untuk nomor HP wali'],
  ],
  [
    'the tenant as guardian',
    { ...budi, nama_wali: 'Ibu', hp_wali: '+6281311112222' },
    ['Nomor HP wali sama dengan nomor HP penghuni'],
  ],
  [
    "somebody else's number",
    { ...budi, hp: '0812 3456 7890' },
    [
      'Nomor HP 081234567890 milik Sari Wijaya, yang sudah tercatat. Isi nomor Budi Santoso sendiri, atau nama yang sama bila satu orang.',
    ],
  ],
  [
    'a price in millions',
    { kamar: 'B1', jenis_kamar: 'VIP', harga_bulanan: '1,5' },
    [
      'Harga bulanan "1,5" terbaca Rp2. Tulis lengkap, mis. 1500000',
      'Isi harga bulanan untuk jenis kamar baru "VIP"',
    ],
  ],
  [
    'a year that is mistyped',
    { ...budi, sudah_bayar_sampai: '04/2062' },
    ['Sudah bayar sampai terbaca April 2062, lebih dari setahun lagi. Periksa tahunnya.'],
  ],
  [
    'rent that would be asked for twice',
    {
      ...budi,
      tanggal_masuk: '08/08/2025',
      sudah_bayar_sampai: '12/2025',
      tunggakan_awal: 2_000_000,
    },
    ['Sewa sejak 8 Jan 2026 ditagih sendiri. Isi tunggakan awal hanya dengan yang bukan sewa.'],
  ],
  [
    'a year that is paid by the month',
    { ...budi, tanggal_masuk: '10/09/2025', lama_sewa: 12, sudah_bayar_sampai: '03/2026' },
    [
      'Kontrak 12 bulan dianggap lunas sampai 9 Sep 2026, tetapi sewa baru dibayar sampai 31 Mar 2026. Dibayar per bulan? Isi lama sewa 0.',
    ],
  ],
  ['a room of others', { ...budi, kamar: 'a2' }, ['Kamar a2 sudah berisi penghuni lain']],
  ['a room in repair', { ...budi, kamar: 'A3' }, ['Kamar A3 sedang perbaikan']],
  [
    'a room without a price',
    { ...budi, kamar: 'A4' },
    ['Harga sewa kamar ini belum ada. Isi dulu di Jenis kamar & harga'],
  ],
  [
    'electricity without a price',
    { kamar: 'A1', cara_listrik: 'meteran' },
    ['Harga per kWh belum ada. Isi dulu di Aturan sewa, listrik & air'],
  ],
])('%s stops its row', async (_, room, errors) => {
  const sheet = await importSheet({ kamar: 'B9' }, room)
  const { rows, isReady } = app.core.kosImport.check(sheet)
  expect(rows[1]!.errors).toEqual(errors)
  expect(isReady).toBe(false)
  expect(() => app.core.kosImport.apply(sheet)).toThrow(`Baris 3: ${errors[0]}`)
  // The sound row must not have been written either: one bad row holds back the whole file.
  expect(app.db.select("SELECT * FROM kos_units WHERE code = 'B9'")).toEqual([])
})

/** A workbook as Excel saves it: cells given as "2027-12-01" are dates, "46150" is a number. */
function workbook(...rows: string[][]) {
  const cell = (text: string) => {
    // Excel keeps a day as a number counted from 30 December 1899: 2026-05-08 becomes 46150. Style
    // 1 is what marks that number as a date.
    if (isDay(text)) return `<c s="1"><v>${daysBetween('1899-12-30', text)}</v></c>`
    // Five digits go in as a bare number without a date style. All else is text, even 1000000,
    // which has seven digits.
    return /^\d{5}$/.test(text) ? `<c><v>${text}</v></c>` : `<c t="str"><v>${text}</v></c>`
  }
  // Style 0 is the general format, and style 1 uses 14, the built-in format for dates.
  const parts = {
    'xl/workbook.xml': '<workbook/>',
    'xl/styles.xml':
      '<styleSheet><cellXfs><xf numFmtId="0"/><xf numFmtId="14"/></cellXfs></styleSheet>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows
      .map((cells) => `<row>${cells.map(cell).join('')}</row>`)
      .join('')}</sheetData></worksheet>`,
  }
  const files = Object.entries(parts).map(([name, text]) => ({ name, data: strToU8(text) }))
  return readImportSheet(writeZip(files), 'kos.xlsx')
}

test('days that Excel took for months are refused, and only where it can be nothing else', async () => {
  // In January the days of late 2026 lie in the past, and a date early in 2027 can be a rent that
  // is paid.
  setMoment('2027-01-16T03:00:00Z')
  const header = ['Kamar', 'Nama', 'HP', 'Tgl Masuk', 'Lunas s/d']
  // Hides the outer check: here a row is only the day of moving in and the day paid until, and
  // what comes back is one list of errors per row.
  const check = async (...days: [cameOn: string, paidUntil: string][]) => {
    // Room and number end in the index, so that no two rows clash over a room or a phone.
    const rows = days.map((row, index) => [`B${index}`, 'Budi', `08131111222${index}`, ...row])
    // The rooms are new, so each row brings a type and a price. Otherwise errors about these would
    // mix with those about days.
    const sheet = await workbook(
      [...header, 'Jenis', 'Harga'],
      ...rows.map((row) => [...row, 'Standar', '1000000']),
    )
    return app.core.kosImport.check(sheet).rows.map(({ errors }) => errors)
  }
  const refused = (title: string, day: string) =>
    `"${title}" terbaca ${day}: Excel menukar hari dan bulan. Ubah kolom itu ke format Teks lalu ketik ulang`
  // Typed as 13/10/2026, 05/08/2026 and 03/03/2026; paid until the 12th, the 20th and the 2nd.
  expect(
    await check(
      ['13/10/2026', '2027-12-01'],
      ['2026-05-08', '20/01/2027'],
      ['2026-03-03', '2027-02-02'],
    ),
  ).toEqual([[refused('Lunas s/d', '1 Des 2027')], [refused('Tgl Masuk', '8 Mei 2026')], []])
  // Rent is collected on the 5th: what tells of the program stands in the other column. Months stay months.
  expect(await check(['13/10/2026', '2027-05-02'], ['2026-05-08', ''])).toEqual([
    [refused('Lunas s/d', '2 Mei 2027')],
    [refused('Tgl Masuk', '8 Mei 2026')],
  ])
  // 1 January reads the same either way round, and 1 February is what Excel makes of a month typed
  // as 02/2027. Neither is refused.
  expect(await check(['13/10/2026', '2027-01-01'], ['2026-03-03', '2027-02-01'])).toEqual([[], []])
  // 5 January looks like May.
  expect((await check(['13/10/2026', '2027-05-01'], ['2026-03-03', '']))[0]).toEqual([
    refused('Lunas s/d', '1 Mei 2027'),
  ])
  // Made a text afterwards, but not typed anew.
  expect(await check(['13/10/2026', ''], ['46150', ''])).toEqual([
    [],
    [refused('Tgl Masuk', '8 Mei 2026')],
  ])
  // Whoever has a date after the 12th has a program that knows them, and so may who mistyped one.
  expect(
    await check(['13/10/2026', '01/2027'], ['2026-05-08', '2027-02-05'], ['2026-05-25', '']),
  ).toEqual([[], [], []])
  // There is no 31 November, so that row gets its own error. The cell is text like 13/10/2026, but
  // it does not put the other row's date under suspicion.
  const [mistyped, right] = await check(['31/11/2026', ''], ['2026-08-01', ''])
  expect([mistyped, right]).toEqual([[expect.stringContaining('tidak ada di kalender')], []])
})

test('what all rows come to is said below the columns, and who would pay nothing for weeks', async () => {
  setMoment('2027-01-02T03:00:00Z')
  // A new tenant in a new room since 1 August 2026, for 1,000,000 a month; what a case needs
  // otherwise comes last and wins.
  const rent = (kamar: string, hp: string, more: ImportedCells) => ({
    kamar,
    hp,
    jenis_kamar: 'Standar',
    harga_bulanan: 1_000_000,
    nama_penghuni: `Penghuni ${kamar}`,
    tanggal_masuk: '01/08/2026',
    ...more,
  })
  const rows = [
    rent('B1', '081311110001', { sudah_bayar_sampai: '31/01/2027' }),
    // When the next rent is due.
    rent('B2', '081311110002', { sudah_bayar_sampai: '01/02/2027' }),
    rent('B3', '081311110003', { harga_bulanan: 1_250_000, lama_sewa: 12 }),
    { kamar: 'B4' },
    rent('B5', '081311110005', { sudah_bayar_sampai: '02/2027' }),
    rent('B6', '081311110006', { sudah_bayar_sampai: '02/2027' }),
  ]
  expect((await check(...rows)).messages).toEqual([
    '5 penghuni baru, sewa semuanya Rp5.250.000 per bulan',
    'Lunas sampai lebih dari sebulan lagi: baris 3, 6–7. Bila tidak, tulis tanggal terakhir yang sudah dibayar, mis. 14/01/2027.',
  ])
  // There is no column for the deposit at all, which is told once for the whole file and not row
  // by row.
  const tenants = csvSheet([
    ['Kamar', 'Nama', 'HP', 'Masuk'],
    ['A1', 'Budi', '081311112222', '05/12/2026'],
  ])
  expect(app.core.kosImport.check(tenants).messages).toEqual([
    'Kolom "deposit" tidak ada: semua penghuni masuk tanpa deposit',
    '1 penghuni baru, sewa semuanya Rp1.000.000 per bulan',
  ])
  app.core.kosImport.apply(tenants)
  // Brought in a second time, the same file finds its tenant in the room: nothing is new, and the
  // word about the deposit is gone too.
  expect(app.core.kosImport.check(tenants)).toMatchObject({ messages: [], hasNew: false })
  // At the end of a month the next one is short.
  setMoment('2027-01-31T03:00:00Z')
  // On 31 January the same day of the next month does not exist. Rent paid through February must
  // still count as more than a month ahead. The sum of the rents is messages[0], so this one comes
  // second.
  const { messages } = await check(rent('B1', '081311110001', { sudah_bayar_sampai: '02/2027' }))
  expect(messages[1]).toContain('lebih dari sebulan lagi: baris 2.')
})

test('who comes in again because the number of their room was corrected has two rooms', async () => {
  // The deposit of 0 is there for its column: without it a message about the missing column would
  // join the list.
  const rows = (kamar: string) => [{ ...budi, kamar, jenis_kamar: 'Standar', deposit: 0 }]
  // Room "1" is written now. "001" is another code, so the corrected file asks for a second room
  // for the same person.
  app.core.kosImport.apply(await importSheet(...rows('1')))
  // Checks anew at each call, since the answer changes once a bill is paid.
  const messages = async () => (await check(...rows('001'))).messages
  const both = 'Penghuni sudah tercatat di kamar lain: baris 2. Kedua kamar akan ditagih.'
  expect(await messages()).toEqual([
    `${both} Kode kamarnya dibetulkan? Pulihkan dulu backup dari sebelum impor yang salah.`,
  ])
  // The first bill exists by now but nothing is paid, so going back to the older copy still loses
  // no money received.
  expect((await check(...rows('1'))).canTakeBack).toBe(true)
  // From the first payment on it would be lost with the older copy.
  const [bill] = app.db.select<{ id: string }>(
    "SELECT id FROM bill_invoices WHERE status <> 'VOID' ORDER BY period LIMIT 1",
  )
  payInFull(app, [bill!.id])
  // The warning about two rooms stays, while the advice to restore a backup is dropped.
  expect((await messages()).at(-1)).toBe(both)
  expect((await check(...rows('1'))).canTakeBack).toBe(false)
  expect(app.core.kosImport.target().canCopy).toBe(true)
})

test('a room counts once, and only new rooms need a type', async () => {
  // With no type left, a new room that names none has nothing to fall back on. Before this, the
  // first type of the house would have served.
  app.db.execute('DELETE FROM kos_unit_types')
  const { rows } = await check(
    { kamar: 'b1' },
    { kamar: 'B1', jenis_kamar: 'VIP' },
    { kamar: 'A1' },
  )
  // Codes are compared without regard to case, so b1 and B1 are one room, and the second row gets
  // the error. A1 is known and passes without a type.
  expect(rows.map(({ errors }) => errors)).toEqual([
    ['Isi jenis kamar dan harga bulanan untuk kamar baru'],
    ['Kamar B1 muncul dua kali di file', 'Isi harga bulanan untuk jenis kamar baru "VIP"'],
    [],
  ])
})

test('one number in two rows is one person, who has one name', async () => {
  const { rows } = await check(
    budi,
    { ...budi, kamar: 'B1', nama_penghuni: 'budi santoso' },
    { ...budi, kamar: 'B2', nama_penghuni: 'Eka Putri' },
  )
  // The second row writes the name in small letters and still counts as the same person.
  expect(rows[1]).toMatchObject({
    errors: [],
    notes: expect.arrayContaining(['HP sama dengan baris 2: satu penghuni di dua kamar']),
  })
  expect(rows[2]!.errors).toEqual([expect.stringMatching(/milik budi santoso di baris 3/i)])
})

// Here the expected lists are notes, which leave the row free of errors. Three months from 31
// January are paid until 29 April, because the next time begins on 30 April. Without any word on
// payment, the same tenant is billed from 28 February, the last day before 10 March on which rent
// fell due. Rent paid until 14 April puts the first bill on the 15th.
test.each<[string, ImportedCells, string[]]>([
  [
    'an empty room',
    { kamar: 'A1', hp: '0813', nama_wali: 'Ibu', deposit: 1 },
    [
      'Tanpa nama penghuni: kolom hp dilewati',
      'Tanpa nama penghuni: kolom deposit dilewati',
      'Tanpa nama penghuni: kolom nama wali dilewati',
      'Kamar sudah ada',
    ],
  ],
  [
    'a dash for nothing',
    { kamar: 'A1', nama_penghuni: '-', hp: '–', deposit: 'Rp -', nama_wali: '-', lama_sewa: '-' },
    ['Kamar sudah ada'],
  ],
  [
    'what a known room keeps',
    { kamar: 'A1', jenis_kamar: 'VIP', harga_bulanan: 2_000_000 },
    ['Kamar sudah ada', 'Jenis kamar tetap Standar', 'Harga sewa tetap Rp1.000.000 per bulan'],
  ],
  [
    'all that a tenant brings',
    {
      ...tenant,
      kamar: 'B1',
      jenis_kamar: 'VIP',
      harga_bulanan: 2_000_000,
      deposit: 500_000,
      tunggakan_awal: 75_000,
      nama_wali: 'Rina',
      hp_wali: '081322223333',
      hubungan_wali: 'Ibu kandung',
    },
    [
      'Kamar baru, jenis kamar baru',
      'Wali Rina (Ibu kandung) menunggu persetujuan penghuni',
      'Tagihan mulai 28 Feb 2026',
      'Deposit Rp500.000 dicatat sebagai saldo awal',
      'Tunggakan Rp75.000 masuk tagihan pertama',
    ],
  ],
  [
    'an old electricity bill beside rent that is paid up to a day',
    {
      ...budi,
      tanggal_masuk: '15/08/2025',
      sudah_bayar_sampai: '14/04/2026',
      tunggakan_awal: 90_000,
    },
    [
      'Kamar sudah ada',
      'Tagihan mulai 15 Apr 2026',
      'Lunas sampai 14 Apr 2026',
      'Tunggakan Rp90.000 masuk tagihan pertama',
    ],
  ],
  [
    'a time paid ahead',
    { ...budi, lama_sewa: 3 },
    ['Kamar sudah ada', 'Kontrak 3 bulan dianggap sudah dibayar di muka sampai 29 Apr 2026'],
  ],
  [
    'somebody who is there already',
    { ...budi, kamar: 'A2', hp: '0812 3456 7890', cara_listrik: 'meteran' },
    ['Kamar sudah ada', 'Penghuni sudah tercatat di kamar ini, tidak diubah'],
  ],
])('%s is told and stops nothing', async (_, room, notes) => {
  const { rows, isReady } = await check(room)
  expect(rows[0]).toMatchObject({ errors: [], notes })
  expect(isReady).toBe(true)
})

// A month alone covers the rent that falls due in it: who came on a 15th and paid for 2026-10 is
// covered until 14 November and billed from 2026-11-15. With nothing paid and the 5th as the
// common day, the last one before today is 2026-03-05. Who came on 2026-03-08 is billed from that
// very day, because the 1st lies before it.
test.each([
  // start, months, paid until, fixed day, first bill
  ['2026-01-31', 0, null, null, '2026-02-28'], // 31 March lies ahead
  ['2026-03-10', 0, null, null, '2026-03-10'],
  ['2025-08-15', 0, '2026-10', null, '2026-11-15'],
  ['2025-08-15', 0, '2026-04-14', null, '2026-04-15'], // the last day that is paid
  ['2025-08-15', 0, '2026-04-15', null, '2026-04-15'], // when the next rent is due
  ['2025-08-15', 0, '2026-04-04', 5, '2026-04-05'],
  // All are to pay on the 1st from now on: what they have paid ends by their own day.
  ['2025-08-15', 0, '2026-04-14', 1, '2026-04-15'],
  ['2025-08-09', 0, '2026-04-09', 10, '2026-04-10'],
  ['2026-02-20', 1, '2026-01', null, '2026-02-20'], // paid before they came
  ['2026-01-31', 3, null, null, '2026-04-30'],
  // Where all pay on one day, the bills begin there: no part of a month is left out.
  ['2025-08-15', 0, '2026-03', 1, '2026-04-01'],
  ['2025-08-15', 0, null, 5, '2026-03-05'],
  ['2026-03-08', 0, null, 1, '2026-03-08'],
])('who came on %s for %s months, paid until %s, day %s, is billed from %s', (...values) => {
  const [startOn, months, paidUntil, fixedDay, from] = values
  const rule = fixedDay ? 'FIXED_DAY' : 'FOLLOW_START'
  // No fixed day in the table means that rent follows the day of moving in; the 1 then only fills
  // the field. Parts of a month are counted just where a fixed day is set.
  const due = { rule, day: fixedDay ?? 1, countsDays: fixedDay !== null } as const
  // Today is handed in as the last argument, so the result does not hang on the clock of the
  // store.
  expect(firstBillDate({ startOn, months, paidUntil }, due, '2026-03-10')).toBe(from)
})

test('the template can be brought in as it is', async () => {
  // The cast picks the kind of delivery that carries a file, whose name and content are used
  // below.
  const { subject, file } = app.core.kosImport.template() as Extract<Delivery, { file: object }>
  expect([subject, file.name]).toEqual([
    'Templat impor kamar & penghuni',
    'templat-impor-kamar-penghuni.xlsx',
  ])
  // The template was made on 10 March and comes back on 2 November. Its example must still pass
  // then, without an error or a warning about its dates.
  setMoment('2026-11-02T03:00:00Z')
  const sheet = await readImportSheet(file.content, file.name)
  expect(sheet.headers).toHaveLength(17)
  const { rows, messages, isReady } = app.core.kosImport.check(sheet)
  expect({ messages, isReady }).toEqual({
    messages: ['1 penghuni baru, sewa semuanya Rp1.500.000 per bulan'],
    isReady: true,
  })
  // The codes keep their leading zeros, so they went through the workbook as text. One example has
  // a tenant, the other is an empty room.
  expect(rows.map(({ title }) => title)).toEqual([
    'Baris 2 · Kamar 001 · Dewi Anggraini',
    'Baris 3 · Kamar 002',
  ])
  // What the columns take stands on a sheet of its own, which is not read.
  const guide = strFromU8(unzipSync(file.content as Uint8Array)['xl/worksheets/sheet2.xml']!)
  for (const text of ['hubungan_wali', 'Kosong = Wali', 'Satu baris = satu kamar.']) {
    expect(guide).toContain(text)
  }
})

test('only who may save all of it checks a file', async () => {
  // The row itself is fine, as A1 is known, so the refusals below can only come from the rights of
  // the manager.
  const sheet = await importSheet({ kamar: 'A1' })
  signInAs(app, addStaff(app, 'MANAGER'))
  expect(() => app.core.kosImport.check(sheet)).toThrow('tidak memiliki akses')
  expect(() => app.core.kosImport.apply(sheet)).toThrow('tidak memiliki akses')
  expect(() => app.core.kosImport.template()).toThrow('tidak memiliki akses')
})
