/*
 * Answers lookups of places from fixed lists in memory, which no call changes. Search filters a
 * few Malaysian places, and the countries come back whole. Subareas are built on each call from
 * the village names under the district code in the path, and a code without an entry gives an
 * empty list.
 */
import type { CloudCalls } from './stand-in'

/**
 * The id is the number as 24 hex digits: 11 ends in b, 100 in 64.
 */
const ref = (number: number, name: string, code: string | null = null) => ({
  id: number.toString(16).padStart(24, '0'),
  code,
  name,
})

const malaysia = { ...ref(1, 'Malaysia', 'MY'), level: 'COUNTRY' }
const selangor = { ...ref(11, 'Selangor', 'MY-10'), level: 'REGION' }
const petaling = { ...ref(12, 'Petaling'), level: 'CITY', region: selangor }
const foreign = [
  { ...selangor, label: 'Selangor' },
  {
    ...ref(10, 'Kuala Lumpur', 'MY-14'),
    officialName: 'Wilayah Persekutuan Kuala Lumpur',
    level: 'REGION',
    label: 'Kuala Lumpur',
  },
  { ...petaling, label: 'Petaling, Selangor' },
  {
    ...ref(13, 'Damansara'),
    level: 'AREA',
    label: 'Damansara, Petaling, Selangor',
    city: petaling,
    region: selangor,
  },
].map((item) => ({ ...item, country: malaysia, timezone: 'Asia/Kuala_Lumpur' }))

const countries = [
  malaysia,
  { ...ref(2, 'Indonesia', 'ID'), level: 'COUNTRY' },
  { ...ref(3, 'Singapura', 'SG'), level: 'COUNTRY', officialName: 'Republik Singapura' },
  { ...ref(4, 'Timor Leste', 'TL'), level: 'COUNTRY' },
  { ...ref(5, 'Asia Tenggara', 'SEA'), level: 'COUNTRY' },
]

/** By the code of their district. */
const villages: Record<string, string[]> = {
  '32.73.25': ['Pasirbiru', 'Cipadung', 'Palasari', 'Cisurupan'],
}

/** Where places lie, for whoever asks. */
export const regionCalls: CloudCalls = {
  'GET /api/geo/v1/search': ({ query }) => {
    // Both parameters must be sent, since get gives null for a missing one and toLowerCase would
    // throw.
    const [typed, country] = ['q', 'country'].map((name) => query.get(name)!.toLowerCase())
    // Compares with the start of the name, not the label, and an empty q matches every place.
    const items = foreign.filter(
      (item) => country === 'my' && item.name.toLowerCase().startsWith(typed!),
    )
    // Without a limit this is Number(null), so 0, and the list is empty.
    return { items: items.slice(0, Number(query.get('limit'))) }
  },
  'GET /api/geo/v1/countries': () => ({ items: countries }),
  'GET /api/geo/v1/areas/:id/subareas': ({ params }) => ({
    items: (villages[params.id!] ?? []).map((name, index) => ({
      ...ref(100 + index, name, `${params.id}.${1001 + index}`),
      level: 'AREA',
      subArea: true,
      parentArea: ref(99, 'Cibiru', params.id),
    })),
  }),
}
