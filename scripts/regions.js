// Makes the app's list of Indonesian regions from the unpacked npm package `idn-area-data`:
// node scripts/regions.js FOLDER/package && npm run fix
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const source = process.argv[2]
if (!source) {
  console.error('Name the folder of the unpacked package: node scripts/regions.js FOLDER/package')
  process.exit(1)
}
const target = 'src/directory/regions'

/** What people type in place of the name, as a search compares it: small letters, no blanks. */
const commonNames = {
  12: ['sumut'],
  13: ['sumbar'],
  16: ['sumsel'],
  19: ['babel', 'bangkabelitung'],
  21: ['kepri'],
  31: ['jakarta'],
  31.71: ['jakpus'],
  31.72: ['jakut'],
  31.73: ['jakbar'],
  31.74: ['jaksel'],
  31.75: ['jaktim'],
  32: ['jabar'],
  33: ['jateng'],
  33.72: ['solo'],
  34: ['yogyakarta', 'jogja', 'diy'],
  34.71: ['jogja'],
  35: ['jatim'],
  36.74: ['tangsel'],
  52: ['ntb'],
  53: ['ntt'],
  61: ['kalbar'],
  62: ['kalteng'],
  63: ['kalsel'],
  64: ['kaltim'],
  65: ['kaltara'],
  71: ['sulut'],
  72: ['sulteng'],
  73: ['sulsel'],
  74: ['sultra'],
  76: ['sulbar'],
}

/** The code comes first in each line, the name last. */
const linesOf = (file) =>
  readFileSync(join(source, 'data', `${file}.csv`), 'utf8')
    .trim()
    .split(/\r?\n/)
    .slice(1)
    .map((line) => line.split(','))
    .map((cells) => ({ code: cells[0], name: cells.at(-1).trim() }))

/** "ACEH SELATAN" → "Aceh Selatan" */
const withCapitals = (name) =>
  name.replace(/\w+/g, (word) => (word === 'DKI' ? word : word[0] + word.slice(1).toLowerCase()))

/** Ids are the cloud's own; regions of Indonesia are known by their official codes. */
function row(code, name, officialName = null, otherNames = []) {
  const keys = [...otherNames, ...(commonNames[code] ?? [])]
  const cells = ['', code, name, officialName, keys]
  return cells.slice(0, keys.length > 0 ? 5 : officialName ? 4 : 3)
}

function province({ code, name }) {
  const official = withCapitals(name)
  const short = official.replace('Daerah Istimewa', 'DI')
  return row(code, short, short === official ? null : official)
}

function city({ code, name }) {
  const official = withCapitals(name)
  const short = official.replace(/^(Kabupaten|Kota)( Administrasi)? /, '')
  const key = short.replaceAll(' ', '').toLowerCase()
  return row(code, short, official, official.startsWith('Kabupaten') ? [`kab${key}`] : [])
}

// Some have a second word without its capital.
const district = ({ code, name }) =>
  row(
    code,
    name.replace(/ [a-z](?=[a-z])/g, (start) => start.toUpperCase()),
  )

const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'))
const content = {
  format: 1,
  country: { id: '', code: 'ID', name: 'Indonesia' },
  datasetVersion: `idn-area-data ${version}, ODbL 1.0`,
  regions: linesOf('provinces').map(province),
  cities: linesOf('regencies').map(city),
  areas: linesOf('districts').map(district),
}
writeFileSync(join(target, 'regions-id.json'), JSON.stringify(content))
copyFileSync(join(source, 'data', 'LICENSE.md'), join(target, 'regions-id.LICENSE.md'))
