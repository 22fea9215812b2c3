/*
 * Holds the options for the house rules, each a stored value with the Indonesian label that people
 * see. Most lists are typed by the field of HouseRules they belong to, so a value that the field
 * does not know fails to compile.
 */
import type { HouseRules } from '../house-rules'

/**
 * Takes the values from the field itself. NonNullable strips null and undefined, so "no answer"
 * can't be an option here; lists that offer it add notSet to their type.
 */
type Choices<Key extends keyof HouseRules> = {
  value: NonNullable<HouseRules[Key]>
  label: string
}[]

/** Nothing is said about it. */
const notSet = { value: '' as const, label: 'Tidak diatur' }

export const genderChoices: Choices<'gender'> = [
  { value: 'PRIA', label: 'Khusus pria' },
  { value: 'WANITA', label: 'Khusus wanita' },
  { value: 'CAMPUR', label: 'Campur' },
]

export const smokingChoices: Choices<'smoking'> = [
  { value: 'NO', label: 'Tidak boleh di seluruh area' },
  { value: 'AREA', label: 'Hanya di area merokok' },
  { value: 'YES', label: 'Boleh' },
]

export const petChoices: Choices<'pets'> = [
  { value: 'NO', label: 'Tidak boleh' },
  { value: 'SOME', label: 'Boleh hewan tertentu' },
  { value: 'YES', label: 'Boleh semua' },
]

/**
 * Value and label are the same word, so changing a label here changes the value as well. These are
 * plain strings, not tied to a field of HouseRules.
 */
export const petKindChoices = ['kucing', 'anjing', 'burung', 'ikan', 'hamster', 'lainnya'].map(
  (kind) => ({ value: kind, label: kind }),
)

export const guestOppositeChoices: (Choices<'guestOpposite'>[number] | typeof notSet)[] = [
  notSet,
  { value: 'KAMAR', label: 'Lawan jenis boleh di kamar' },
  { value: 'RUANG_TAMU', label: 'Lawan jenis di ruang tamu' },
  { value: 'TIDAK', label: 'Lawan jenis tidak boleh' },
]

export const overnightChoices: Choices<'overnight'> = [
  { value: 'YES', label: 'Boleh' },
  { value: 'NO', label: 'Tidak boleh' },
]

export const overnightPerChoices: Choices<'overnightPer'> = [
  { value: 'PERSON', label: 'Per orang' },
  { value: 'UNIT', label: 'Per kamar' },
]

export const cookingChoices: (Choices<'cooking'>[number] | typeof notSet)[] = [
  notSet,
  { value: 'NO', label: 'Tidak boleh' },
  { value: 'SOME', label: 'Hanya alat tertentu' },
  { value: 'YES', label: 'Boleh' },
]
