import type { PermissionKey } from '../../catalog/access-catalog'
import { capitalizeFirst } from '../../values/letter-case'
import { customerColumns } from './customer-columns'
import type { KnownColumn } from './known-column'
import { costHeaders, productColumns } from './product-columns'

export type ImportKind = 'customers' | 'products'

interface KindInfo {
  label: string
  /** What a file of this kind brings in. */
  summary: string
  /** Besides the right to change settings. */
  permission: PermissionKey
  /** What the activity log says was imported. */
  entity: string
}

export const importKinds: Record<ImportKind, KindInfo> = {
  customers: {
    label: 'Pelanggan',
    summary:
      'Nama, nomor HP, e-mail, alamat, catatan, tanggal lahir, grup harga, limit kredit, poin member, saldo deposit, piutang. Nomor HP wajib diisi dan dipakai untuk mengenali pelanggan: nomor yang sama = data diperbarui, tidak dobel.',
    permission: 'customers.manage',
    entity: 'customers',
  },
  products: {
    label: 'Produk',
    summary: 'Barang dengan kategori, satuan, harga jual, SKU / barcode, dan stok awal.',
    permission: 'catalog.manage',
    entity: 'items',
  },
}

/** In the order in which screens offer them. */
export const offeredImportKinds = Object.keys(importKinds) as ImportKind[]

/** What one import is about: old debts come in as customers, but by fewer columns. */
export interface ImportTask {
  kind: ImportKind
  receivablesOnly: boolean
}

export const importTitle = ({ kind, receivablesOnly }: ImportTask) =>
  receivablesOnly ? 'Saldo piutang' : importKinds[kind].label

const columnsOf: Record<ImportKind, readonly KnownColumn[]> = {
  customers: customerColumns,
  products: productColumns,
}

/** What goods cost is only for those who may see it. */
export const importColumnsFor = (kind: ImportKind, seesCost: boolean): KnownColumn[] =>
  columnsOf[kind].filter(({ key }) => seesCost || key !== 'harga_modal')

const receivablesKeys = ['nama', 'telepon', 'saldo_piutang', 'jatuh_tempo']

export const receivablesColumns = (): KnownColumn[] =>
  customerColumns
    .filter(({ key }) => receivablesKeys.includes(key))
    .map((column) => (column.key === 'saldo_piutang' ? { ...column, required: true } : column))

export const taskColumns = ({ kind, receivablesOnly }: ImportTask, seesCost: boolean) =>
  receivablesOnly ? receivablesColumns() : importColumnsFor(kind, seesCost)

/** Headers that are left out on purpose, which the person is told. */
export const ignoredHeaders = (kind: ImportKind, seesCost: boolean): readonly string[] =>
  kind === 'products' && !seesCost ? costHeaders : []

export const costIgnoredText = 'Kolom harga modal diabaikan (butuh akses "Lihat harga modal")'

export const columnLabel = (kind: ImportKind, key: string) =>
  columnsOf[kind].find((column) => column.key === key)?.label ??
  capitalizeFirst(key.replaceAll('_', ' '))
