/*
 * Turns one row of the file into a room and, if it names one, its tenant with a guardian. Problems
 * are gathered in one array of errors that the reader and the helpers share, so that somebody sees
 * all that is wrong with a row at once. A row with errors still comes back, with null or a default
 * where a value is missing; its values are fit for saving only while errors is empty.
 */
import {
  parseImportChoice,
  parseImportDate,
  parseImportNumberMilli,
  parseImportPhone,
} from '../../data_io/import-cells'
import type { ImportRow } from '../../data_io/import-sheet'
import { rowReader } from '../../data_io/row-reader'
import type { Day } from '../../values/days'
import { cleanPublicText } from '../../values/texts'
import { leasePeriods } from '../leases/lease-period'
import { MAX_METER_VALUE } from '../meters/meter-values'
import type { ImportColumnKey, ImportHeaders } from './import-columns'
import {
  electricityModeChoices,
  type GuardianRelation,
  parseGuardianRelation,
  parseMonthlyPrice,
  parsePaidUntil,
} from './kos-cells'
import type { CheckDay, DayColumn } from './swapped-days'

/** A row of the file: one room, and who lives there. What is null was not given or can't be read. */
export interface KosImportRow {
  number: number
  /** What stops the import. */
  errors: string[]
  /** What will be done, and what is passed over. */
  notes: string[]
  /**
   * Empty when the cell is, and then there is an error as well.
   */
  roomCode: string
  floor: number
  typeName: string | null
  monthlyIdr: number | null
  electricity: keyof typeof electricityModeChoices | null
  meterNo: string | null
  tenant: ImportedTenant | null
}

export interface ImportedTenant {
  name: string
  /**
   * Required, yet null when missing or unreadable, so that the rest of the row can still be
   * checked.
   */
  phone: string | null
  startOn: Day | null
  /** 0: month by month. */
  months: number
  depositIdr: number
  /** The last month that is paid (yyyy-MM), or the last day. */
  paidUntil: string | null
  debtIdr: number
  electricityMilli: number | null
  guardian: ImportedGuardian | null
}

/**
 * Name and phone are both present here: guardianOf gives null rather than half a guardian.
 */
export interface ImportedGuardian {
  name: string
  phone: string
  relation: GuardianRelation
}

type RowReader = ReturnType<typeof rowReader<ImportColumnKey>>

export function parseKosImportRow(
  row: ImportRow,
  headers: ImportHeaders,
  checkDay: CheckDay,
): KosImportRow {
  // These same arrays go into the result, and tenantOf still adds to them while that is being
  // built. A copy put there instead would lose the tenant's errors.
  const errors: string[] = []
  const notes: string[] = []
  const reader = rowReader(row, headers, errors)
  const roomCode = reader.textOf('kamar')
  if (!roomCode) errors.push('Kode kamar kosong')
  if (roomCode.length > 20) errors.push('Kode kamar maksimal 20 huruf')
  // When rooms are typed, the floor follows this sign.
  if (roomCode.includes('|')) errors.push('Kode kamar tidak boleh memakai tanda |')
  return {
    number: row.number,
    errors,
    notes,
    roomCode,
    floor: reader.wholeNumber('lantai', 'Lantai', 200) ?? 1,
    typeName: reader.words('jenis_kamar', 'Jenis kamar', 60),
    monthlyIdr: reader.read('harga_bulanan', parseMonthlyPrice),
    electricity: reader.read('cara_listrik', (text) =>
      parseImportChoice(text, 'Cara listrik', electricityModeChoices),
    ),
    meterNo: reader.words('nomor_meter_token', 'Nomor meter', 30),
    tenant: tenantOf(reader, (key) => checkDay(row, key), errors, notes),
  }
}

/**
 * Filled cells that get a note when nobody is named, such as "kolom tanggal masuk dilewati".
 */
const tenantColumns = ['hp', 'tanggal_masuk', 'deposit', 'tunggakan_awal', 'nama_wali'] as const

function tenantOf(
  reader: RowReader,
  checkDay: (key: DayColumn) => void,
  errors: string[],
  notes: string[],
): ImportedTenant | null {
  const { textOf, read, rupiah } = reader
  // No name means an empty room, which is no error. What else the row says of a tenant is left
  // out.
  if (!textOf('nama_penghuni')) {
    for (const key of tenantColumns.filter(textOf)) {
      notes.push(`Tanpa nama penghuni: kolom ${key.replaceAll('_', ' ')} dilewati`)
    }
    return null
  }
  const name = reader.words('nama_penghuni', 'Nama penghuni', 120) ?? ''
  // Whether a cell must be filled is decided here, since others that are read the same way may
  // stay empty.
  if (!textOf('hp')) errors.push('Nomor HP penghuni wajib diisi')
  const phone = read('hp', parseImportPhone)
  if (!textOf('tanggal_masuk')) errors.push('Tanggal masuk wajib diisi')
  return {
    name,
    phone,
    startOn: read('tanggal_masuk', (text, allowSerial) => {
      // Nothing is done with a result of this check, so it can refuse the date only by throwing,
      // before the text is parsed.
      checkDay('tanggal_masuk')
      return parseImportDate(text, 'Tanggal masuk', { allowSerial })
    }),
    months: monthsOf(reader, errors),
    depositIdr: rupiah('deposit', 'Deposit') ?? 0,
    paidUntil: read('sudah_bayar_sampai', (text) => {
      checkDay('sudah_bayar_sampai')
      return parsePaidUntil(text)
    }),
    debtIdr: rupiah('tunggakan_awal', 'Tunggakan awal') ?? 0,
    electricityMilli: read('meteran_listrik', (text, isNumber) =>
      parseImportNumberMilli(text, 'Meteran listrik', isNumber, { max: MAX_METER_VALUE }),
    ),
    guardian: guardianOf(reader, phone, errors),
  }
}

function monthsOf(reader: RowReader, errors: string[]) {
  // Two limits: 4 is within 12 but is not a period that can be rented, so the list has to be asked
  // too. An empty cell becomes 0, month by month.
  const months = reader.wholeNumber('lama_sewa', 'Lama sewa', 12) ?? 0
  if (!leasePeriods.includes(months)) errors.push('Lama sewa hanya 0, 1, 3, 6, atau 12 bulan')
  return months
}

/**
 * Takes the tenant's phone as already parsed, so tenantOf must read that first.
 */
function guardianOf(
  { textOf, read, words }: RowReader,
  tenantPhone: string | null,
  errors: string[],
): ImportedGuardian | null {
  if (!textOf('nama_wali')) {
    if (textOf('hp_wali')) errors.push('Isi nama wali untuk nomor HP wali')
    return null
  }
  const name = cleanPublicText(words('nama_wali', 'Nama wali', 80), 80)
  if (!textOf('hp_wali')) errors.push('Nomor HP wali wajib diisi bila ada nama wali')
  const phone = read('hp_wali', parseImportPhone)
  // Both numbers have been through the same parser, so they are compared as it returns them and
  // not as typed.
  if (phone && phone === tenantPhone) errors.push('Nomor HP wali sama dengan nomor HP penghuni')
  // An empty cell means WALI. Words that are not known don't end up here: they come back as LAIN
  // with their text.
  const relation = parseGuardianRelation(textOf('hubungan_wali')) ?? { code: 'WALI', text: null }
  return name && phone ? { name, phone, relation } : null
}
