/*
 * Checks region search through the whole store with a simulated cloud, and the dataset parser with
 * small files made in place. Indonesian places must be found without a request, while other
 * countries, villages and the country list go to the cloud. The cloud cases look at both sides:
 * the request that was received and what became of its answer, faults included.
 */
import { expect, test, vi } from 'vitest'
import { storeWithCloud } from '../../../test/cloud/connected-phones'
import { loadRegionsDataset } from './load-regions'
import { parseRegionsDataset } from './regions-dataset'

// Case, accents, spaces and punctuation do not count: "KOTA  bandung" is compared as
// "kotabandung", which the official name matches. "Depok, Sleman" becomes "depoksleman", a key
// made of the district's name and that of its city.
test.each([
  ['Bandung', ['Kabupaten Bandung, Jawa Barat', 'Kota Bandung, Jawa Barat']],
  ['KOTA  bandung', ['Kota Bandung, Jawa Barat']],
  ['kab. sleman', ['Kabupaten Sleman, Daerah Istimewa Yogyakarta']],
  ['cibíru', ['Cibiru, Kota Bandung, Jawa Barat']],
  ['Depok, Sleman', ['Depok, Kabupaten Sleman, Daerah Istimewa Yogyakarta']],
  ['solo', ['Kota Surakarta, Jawa Tengah']],
  ['jogja', ['DI Yogyakarta', 'Kota Yogyakarta, Daerah Istimewa Yogyakarta']],
])('"%s" finds a place of Indonesia without a network', async (text, labels) => {
  const { core, cloud } = await storeWithCloud()
  const hits = await core.regions.search(text)
  // Compares only as many hits as there are labels, so further matches may follow them.
  expect(hits.slice(0, labels.length).map(({ label }) => label)).toEqual(labels)
  expect(hits.length).toBeLessThanOrEqual(8)
  expect(cloud.received).toEqual([])
})

test('a hit names its district, city and province by their official codes', async () => {
  const { core } = await storeWithCloud()
  const [cibiru] = await core.regions.search('cibiru', 'ID')
  expect(cibiru).toEqual({
    region: { id: '', code: '32', name: 'Jawa Barat' },
    city: { id: '', code: '32.73', name: 'Kota Bandung' },
    area: { id: '', code: '32.73.25', name: 'Cibiru' },
    label: 'Cibiru, Kota Bandung, Jawa Barat',
  })
  // Codes that are unknown or empty are left out of the result rather than failing the call.
  expect(await core.regions.labels(['32.73', '99.99', ''])).toEqual({
    '32.73': 'Kota Bandung, Jawa Barat',
  })
  // One letter is too short, "- ." has nothing left once normalized, and 61 letters are one more
  // than allowed.
  for (const text of ['b', '- .', 'a'.repeat(61)])
    expect(await core.regions.search(text)).toEqual([])
})

/**
 * A valid file with empty lists; a case overrides just what it is about, even the format.
 */
const fileOf = (lists: object) =>
  JSON.stringify({ format: 1, regions: [], cities: [], areas: [], ...lists })

// A whole key scores 0 and a mere beginning 100, plus 0, 1 or 2 for the level. Mawar and Melati
// both get 2, and the shorter Mawar leads. The province follows with 100, the city with 101 and
// two districts with 102; these are equally long, so "lama" goes before "tiga" by alphabet.
test('whole names come first, then provinces, cities and districts, the shorter before the longer', () => {
  const dataset = parseRegionsDataset(
    fileOf({
      regions: [['', '11', 'Melati Raya']],
      cities: [['', '11.01', 'Melati Dua', 'Kota Melati Dua']],
      areas: [
        ['', '11.01.01', 'Melati Tiga'],
        ['', '11.01.02', 'Melati'],
        ['', '11.99.01', 'Melati Lama'], // of a city that the file lacks
        ['', '11.01.03', 'Mawar', null, ['melati']],
      ],
    }),
  )
  expect(dataset.search('melati').map(({ code }) => code)).toEqual([
    ...['11.01.03', '11.01.02', '11', '11.01', '11.99.01', '11.01.01'],
  ])
  // The province is looked up by the first part of the code alone, so it is found although the
  // city is not.
  expect(dataset.search('melati lama')[0]).toMatchObject({
    city: undefined,
    region: { code: '11' },
  })
  expect(() => parseRegionsDataset(fileOf({ format: 2 }))).toThrow('format 2 tidak dikenal')
})

test('a file that could not be loaded says so and is tried again', async () => {
  const appFile = vi.fn(async () => fileOf({ regions: [['', '11', 'Aceh']] }))
  appFile.mockRejectedValueOnce(new TypeError('No network'))
  await expect(loadRegionsDataset({ appFile })).rejects.toMatchObject({
    code: 'REGIONS_NOT_LOADED',
  })
  expect((await loadRegionsDataset({ appFile })).search('aceh')).toHaveLength(1)
  await loadRegionsDataset({ appFile })
  // The failed call and the one after it; the third load is served without reading the file again.
  expect(appFile).toHaveBeenCalledTimes(2)
})

test('for another country the cloud is asked', async () => {
  const { core, cloud } = await storeWithCloud()
  const hits = await core.regions.search(' Kuala Lumpur ', 'MY')
  expect(hits).toMatchObject([
    { region: { name: 'Wilayah Persekutuan Kuala Lumpur' }, timezone: 'Asia/Kuala_Lumpur' },
  ])
  const [call] = cloud.receivedBy('GET /api/geo/v1/search')
  // Outer spaces are trimmed, and the encoding writes the inner space as "+" and commas as "%2C".
  expect(`${call?.query}`).toBe('q=Kuala+Lumpur&country=MY&levels=region%2Ccity%2Carea&limit=8')
  expect(call?.bearer).toBeUndefined()
  const [damansara] = await core.regions.search('damansara', 'MY')
  expect(damansara).toMatchObject({
    region: { name: 'Selangor' },
    city: { name: 'Petaling' },
    area: { name: 'Damansara' },
    label: 'Damansara, Petaling, Selangor',
  })
  expect(await core.regions.search('k', 'MY')).toEqual([])
  // The two searches above; the single letter "k" made no request.
  expect(cloud.received).toHaveLength(2)
})

test('a region with an empty id counts as none', async () => {
  const { core, cloud } = await storeWithCloud()
  const id = 'a'.repeat(24)
  const item = { id, name: 'Petaling', level: 'CITY', region: { id: '', name: 'Selangor' } }
  // Despite its name, this call can also prescribe a successful answer, here one with an empty
  // region id.
  cloud.fail('GET /api/geo/v1/search', { answer: { json: { items: [item] } } })
  const [hit] = await core.regions.search('petaling', 'MY')
  expect(hit).toMatchObject({ region: undefined, city: { id, code: '', name: 'Petaling' } })
})

test('countries come without Indonesia and what is no country', async () => {
  const { core } = await storeWithCloud()
  expect(await core.regions.otherCountries()).toEqual([
    { code: 'MY', name: 'Malaysia' },
    { code: 'SG', name: 'Republik Singapura' },
    { code: 'TL', name: 'Timor Leste' },
  ])
})

test('a district without an id has its villages by its code', async () => {
  const { core, cloud } = await storeWithCloud()
  const area = { id: '', code: '32.73.25', name: 'Cibiru' }
  const [village] = await core.regions.subareas(area)
  expect(village).toEqual({
    id: expect.stringMatching(/^[\da-f]{24}$/),
    code: '32.73.25.1001',
    name: 'Pasirbiru',
  })
  // An id goes before the code, and its slash is escaped so that it stays within one segment of
  // the path.
  await core.regions.subareas({ ...area, id: 'a/b' })
  expect(cloud.received.map(({ name }) => name)).toEqual([
    'GET /api/geo/v1/areas/32.73.25/subareas',
    'GET /api/geo/v1/areas/a%2Fb/subareas',
  ])
})

// A broken connection gets a message of its own, and an error sent by the cloud keeps its code. A
// page of HTML and an item without an id both count as unreadable.
test.each([
  [
    { breaks: 'before' },
    { code: 'OFFLINE', message: expect.stringMatching(/^Tidak ada internet/) },
  ],
  [{ answer: { status: 503, json: { code: 'BUSY', message: 'Sibuk' } } }, { code: 'BUSY' }],
  [{ answer: { text: '<html>Masuk ke WiFi</html>' } }, { code: 'ANSWER_UNREADABLE' }],
  [{ answer: { json: { items: [{ name: 'Tanpa id' }] } } }, { code: 'ANSWER_UNREADABLE' }],
] as const)('what goes wrong with the cloud is told: %j', async (fault, error) => {
  const { core, cloud } = await storeWithCloud()
  cloud.fail('GET /api/geo/v1/countries', fault)
  await expect(core.regions.otherCountries()).rejects.toMatchObject(error)
})
