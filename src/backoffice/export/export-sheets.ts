/*
 * Describes the lists for people as data: each entry pairs an SQL query with the columns to show,
 * and exportCell turns a stored value into what the cell displays. buildExportBundle walks
 * exportSheets in order, wraps the sql in an outer SELECT of the column keys, and passes the
 * values with their kinds through exportCell. The CSV copies of the tables use the same function
 * without a kind, so they keep raw numbers but get the same masking of tenant links.
 */
import type { SqlValue } from '../../db/table'
import { toBase64 } from '../../values/bytes'

/**
 * Only qty and bool change a value. money and text have no branch of their own: a price stored as
 * 15000 goes out as the number 15000, and a number in a column without a kind, such as Poin, stays
 * a number too.
 */
export type CellKind = 'text' | 'money' | 'qty' | 'bool'

/**
 * Lists of dealings keep their rows even when something they point to is absent: a sale without a
 * customer is found by LEFT JOIN and gets a blank cell. Customers and products marked as deleted
 * are filtered out, while voided expenses stay, with the time under Dibatalkan.
 */
export interface ExportSheet {
  /**
   * Serves as the entry name in the zip and again in the read-me, which pads it to 24 characters;
   * a longer name would push its title out of line.
   */
  file: string
  title: string
  /**
   * Runs as a subquery, so it has to be one SELECT without a closing semicolon, and its result
   * needs a column for each key below. Computed values get an alias for that reason, such as
   * remaining for amount - paid_amount: 50000 less 20000 gives 30000. In the customer list the
   * recursive part maps merged records to the surviving one, through chains of merges too, so 5
   * and 7 points on two merged records add up to a balance of 12.
   */
  sql: string
  /** The header, the column of the result, and what it is, where that is no text. */
  columns: [header: string, key: string, kind?: CellKind][]
}

/** What a spreadsheet shows of a stored value. */
export function exportCell(value: SqlValue | undefined, kind: CellKind = 'text') {
  // Has to come before the kinds: Number(null) is 0, so a missing quantity would otherwise read as
  // 0 and a missing flag as tidak.
  if (value === null || value === undefined) return ''
  // Quantities are stored in thousandths: 1500 becomes 1.5.
  if (kind === 'qty') return Number(value) / 1000
  // SQLite has no boolean type; a comparison such as the one behind Diarsipkan yields 1 or 0.
  if (kind === 'bool') return Number(value) === 1 ? 'ya' : 'tidak'
  // The mask is not tied to a column, because a message with a link may sit in any text. After
  // /c/, a run of 16 or more letters, digits, underscores or hyphens becomes •••, while the rest
  // of the message stays readable.
  if (typeof value === 'string') return withoutTenantLinks(value)
  // Kept as a number so that a spreadsheet can add it up.
  if (typeof value === 'number') return value
  // A cell cannot hold raw bytes, so they become Base64; whatever else is left becomes plain text.
  return value instanceof Uint8Array ? toBase64(value) : String(value)
}

/** Messages bring tenants to their page, and whoever has the link can open it. */
const withoutTenantLinks = (text: string) =>
  text.includes('/c/') ? text.replace(/(\/c\/)[\w-]{16,}/g, '$1•••') : text

/** The lists that people look for, in the order of the archive. */
export const exportSheets: readonly ExportSheet[] = [
  {
    file: 'pelanggan.xlsx',
    title: 'Pelanggan',
    sql: `WITH RECURSIVE record(id, head) AS (
        SELECT id, id FROM customers WHERE merged_into IS NULL
        UNION SELECT c.id, r.head FROM record r JOIN customers c ON c.merged_into = r.id),
      balance AS (
        SELECT r.head, sum(l.points) AS points
        FROM record r JOIN loyalty_ledger l ON l.customer_id = r.id GROUP BY r.head)
      SELECT c.*, coalesce(b.points, 0) AS balance
      FROM customers c LEFT JOIN balance b ON b.head = c.id
      WHERE c.deleted_at IS NULL AND c.merged_into IS NULL ORDER BY c.name, c.id`,
    columns: [
      ['Kode', 'code'],
      ['Nama', 'name'],
      ['Telepon', 'phone'],
      ['Email', 'email'],
      ['Alamat', 'address'],
      ['Catatan', 'notes'],
      ['Grup harga', 'customer_group'],
      ['Limit kredit', 'credit_limit', 'money'],
      ['Poin', 'balance'],
      ['Tingkat member', 'tier'],
      ['No. member', 'member_no'],
      ['Tanggal lahir', 'birth_date'],
      ['Dibuat', 'created_at'],
    ],
  },
  {
    file: 'produk.xlsx',
    title: 'Produk & layanan',
    sql: `SELECT i.name, v.name AS variant, v.sku, v.barcode, c.name AS category, u.code AS unit,
        i.item_type, v.sell_price, v.cost_price, (i.archived = 1 OR v.archived = 1) AS archived
      FROM item_variants v JOIN items i ON i.id = v.item_id
      LEFT JOIN categories c ON c.id = i.category_id LEFT JOIN units u ON u.id = i.unit_id
      WHERE v.deleted_at IS NULL AND i.deleted_at IS NULL ORDER BY i.name, v.name, v.id`,
    columns: [
      ['Nama', 'name'],
      ['Varian', 'variant'],
      ['SKU', 'sku'],
      ['Barcode', 'barcode'],
      ['Kategori', 'category'],
      ['Satuan', 'unit'],
      ['Jenis', 'item_type'],
      ['Harga jual', 'sell_price', 'money'],
      ['HPP', 'cost_price', 'money'],
      ['Diarsipkan', 'archived', 'bool'],
    ],
  },
  {
    file: 'stok.xlsx',
    title: 'Stok per cabang',
    sql: `SELECT i.name, v.name AS variant, v.sku, l.name AS location, s.*
      FROM stock_levels s JOIN item_variants v ON v.id = s.variant_id
      JOIN items i ON i.id = v.item_id LEFT JOIN locations l ON l.id = s.location_id
      WHERE v.deleted_at IS NULL AND i.deleted_at IS NULL ORDER BY i.name, v.name, l.name`,
    columns: [
      ['Produk', 'name'],
      ['Varian', 'variant'],
      ['SKU', 'sku'],
      ['Cabang', 'location'],
      ['Stok', 'on_hand_milli', 'qty'],
      ['HPP rata-rata', 'avg_cost', 'money'],
      ['Diperbarui', 'updated_at'],
    ],
  },
  {
    file: 'penjualan.xlsx',
    title: 'Penjualan (per nota)',
    sql: `SELECT s.*, l.name AS location, u.name AS cashier, c.name AS customer
      FROM sales s LEFT JOIN locations l ON l.id = s.location_id
      LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id
      ORDER BY s.at, s.number`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Cabang', 'location'],
      ['Kasir', 'cashier'],
      ['Pelanggan', 'customer'],
      ['Status', 'status'],
      ['Status bayar', 'payment_status'],
      ['Subtotal', 'subtotal', 'money'],
      ['Diskon', 'discount_total', 'money'],
      ['Pajak', 'tax_total', 'money'],
      ['Total', 'grand_total', 'money'],
      ['Dibayar', 'paid_total', 'money'],
      ['Sisa tagihan', 'due_amount', 'money'],
      ['Direfund', 'refunded_total', 'money'],
      ['Catatan', 'note'],
      ['Alasan void', 'void_reason'],
    ],
  },
  {
    file: 'penjualan_item.xlsx',
    title: 'Penjualan (per barang)',
    sql: `SELECT s.number, s.at, s.status, i.*, i.line_discount + i.cart_discount_share AS discount
      FROM sale_items i JOIN sales s ON s.id = i.sale_id ORDER BY s.at, s.number, i.id`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Status nota', 'status'],
      ['Barang / layanan', 'name_snapshot'],
      ['SKU', 'sku'],
      ['Qty', 'qty_milli', 'qty'],
      ['Harga satuan', 'unit_price', 'money'],
      ['Diskon', 'discount', 'money'],
      ['Total', 'total', 'money'],
      ['Qty direfund', 'refunded_qty_milli', 'qty'],
      ['Catatan', 'note'],
    ],
  },
  {
    file: 'pembayaran.xlsx',
    title: 'Pembayaran penjualan',
    sql: `SELECT p.*, s.number FROM payments p LEFT JOIN sales s ON s.id = p.sale_id
      ORDER BY p.at, p.id`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Metode', 'method'],
      ['Jumlah', 'amount', 'money'],
      ['Referensi', 'reference'],
      ['Verifikasi', 'verification_status'],
    ],
  },
  {
    file: 'pengeluaran.xlsx',
    title: 'Pengeluaran',
    sql: `SELECT e.*, a.name AS account, l.name AS location
      FROM expenses e LEFT JOIN cash_accounts a ON a.id = e.account_id
      LEFT JOIN locations l ON l.id = e.location_id ORDER BY e.at, e.number`,
    columns: [
      ['No.', 'number'],
      ['Waktu', 'at'],
      ['Kategori', 'category'],
      ['Jumlah', 'amount', 'money'],
      ['Dibayar dari', 'account'],
      ['Penerima', 'payee'],
      ['Catatan', 'note'],
      ['Cabang', 'location'],
      ['Prive pemilik', 'prive', 'bool'],
      ['Dibatalkan', 'voided_at'],
    ],
  },
  {
    file: 'piutang.xlsx',
    title: 'Piutang pelanggan',
    sql: `SELECT r.*, r.amount - r.paid_amount AS remaining, c.name AS customer, s.number AS sale_number
      FROM receivables r LEFT JOIN customers c ON c.id = r.customer_id
      LEFT JOIN sales s ON s.id = r.sale_id ORDER BY r.at, r.number`,
    columns: [
      ['No.', 'number'],
      ['Pelanggan', 'customer'],
      ['No. nota', 'sale_number'],
      ['Tanggal', 'at'],
      ['Jatuh tempo', 'due_date'],
      ['Jumlah', 'amount', 'money'],
      ['Dibayar', 'paid_amount', 'money'],
      ['Sisa', 'remaining', 'money'],
      ['Status', 'status'],
      ['Catatan', 'note'],
    ],
  },
]
