import { moduleCatalog } from '../../catalog/module-catalog'
import type { SharedFile } from '../../platform/share'
import { writeTextPdf } from '../../printing/text-pdf'
import type { StoreService } from '../../store/store-service'
import { sha256Hex } from '../../values/hash'
import { loadLeaseBundle } from '../leases/lease-bundle'
import type { KosUnit } from '../rooms/rooms'
import { loadKosLease } from '../tenancies/lease-records'
import { type ContractValues, valuesOfLease } from './contract-values'

const { leaseTemplates, stampNote, templateDisclaimer } = moduleCatalog.kos

export interface ContractDocument {
  title: string
  lines: string[]
}

/** The rental agreement of a lease as it reads today. */
export function contractDocument(store: StoreService, leaseId: string): ContractDocument {
  const bundle = loadLeaseBundle(store, leaseId)
  return documentOf(bundle.unit, valuesOfLease(store.db, bundle))
}

/** The contract to be printed, signed or sent. */
export function contractPdf(store: StoreService, leaseId: string): SharedFile & { title: string } {
  const { title, lines } = contractDocument(store, leaseId)
  const { number } = loadKosLease(store.db, leaseId)
  const content = writeTextPdf(title, lines)
  return { title, name: `perjanjian-${number}.pdf`, type: 'application/pdf', content }
}

/**
 * Tells which text somebody agreed to. It is the same on every day, on every phone of the business
 * and for whoever asks, so it leaves out what only some of them see: the day of printing, the
 * tenant's phone and identity number, and the accounts, which each phone keeps for itself.
 */
export function contractTextHash(store: StoreService, leaseId: string): string {
  const bundle = loadLeaseBundle(store, leaseId)
  const { title, lines } = documentOf(bundle.unit, {
    ...valuesOfLease(store.db, bundle),
    tanggal: '',
    hp: '',
    no_ktp_samar: '',
    rekening: '',
  })
  return sha256Hex([title, ...lines].join('\n'))
}

/** A house or an apartment is rented whole, a room of a kos per person. */
const contractKind = ({ rent_kind }: KosUnit) => (rent_kind === 'UNIT_UTUH' ? 'UNIT' : 'KOS')

function documentOf(unit: KosUnit, values: ContractValues): ContractDocument {
  const template = leaseTemplates[contractKind(unit)]
  return {
    title: fillContractPlaceholders(template.title, values),
    lines: [
      ...template.lines.flatMap((line) => fillContractPlaceholders(line, values).split('\n')),
      ...signatureBlock(values),
    ],
  }
}

/** A place without a value stays as it stands in the template. */
export const fillContractPlaceholders = (text: string, values: Partial<Record<string, string>>) =>
  text.replace(/\{([a-z_]+)\}/g, (place, key: string) => values[key] ?? place)

const signatureBlock = ({ nama_pemilik, nama }: ContractValues) => [
  '',
  `PEMILIK${' '.repeat(20)}PENYEWA`,
  '',
  '',
  `(${nama_pemilik})    (${nama})`,
  '',
  `[ ${stampNote} ]`,
  '',
  templateDisclaimer,
]
