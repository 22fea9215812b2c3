import type { ExportKind } from './export-cell'

export interface ExportSheet {
  /** Of the file, without its ending. */
  name: string
  title: string
  sql: string
  columns: readonly [header: string, key: string, kind?: ExportKind][]
}

/** Points belong to who a customer is now. */
const pointsOfCustomers = `SELECT coalesce(m.merged_into, m.id) AS head, sum(l.points) AS points
  FROM loyalty_ledger l JOIN customers m ON m.id = l.customer_id GROUP BY head`

/** What most people look for, readable without knowing the tables. */
export const exportSheets: readonly ExportSheet[] = [
  {
    name: 'pelanggan',
    title: 'Pelanggan',
    sql: `SELECT c.*, coalesce(p.points, 0) AS points FROM customers c
      LEFT JOIN (${pointsOfCustomers}) p ON p.head = c.id
      WHERE c.deleted_at IS NULL AND c.merged_into IS NULL ORDER BY c.name, c.id`,
    columns: [
      ['Kode', 'code'],
      ['Nama', 'name'],
      ['Telepon', 'phone'],
      ['Email', 'email'],
      ['Alamat', 'address'],
      ['Catatan', 'notes'],
      ['Grup harga', 'customer_group'],
      ['Limit kredit', 'credit_limit'],
      ['Poin', 'points'],
      ['Tingkat member', 'tier'],
      ['No. member', 'member_no'],
      ['Tanggal lahir', 'birth_date'],
      ['Dibuat', 'created_at'],
    ],
  },
  {
    name: 'produk',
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
      ['Harga jual', 'sell_price'],
      ['HPP', 'cost_price'],
      ['Diarsipkan', 'archived', 'bool'],
    ],
  },
  {
    name: 'stok',
    title: 'Stok per cabang',
    sql: `SELECT i.name, v.name AS variant, v.sku, o.name AS location, s.on_hand_milli, s.avg_cost,
        s.updated_at
      FROM stock_levels s JOIN item_variants v ON v.id = s.variant_id
      JOIN items i ON i.id = v.item_id LEFT JOIN locations o ON o.id = s.location_id
      WHERE v.deleted_at IS NULL AND i.deleted_at IS NULL ORDER BY i.name, v.name, o.name, v.id`,
    columns: [
      ['Produk', 'name'],
      ['Varian', 'variant'],
      ['SKU', 'sku'],
      ['Cabang', 'location'],
      ['Stok', 'on_hand_milli', 'qty'],
      ['HPP rata-rata', 'avg_cost'],
      ['Diperbarui', 'updated_at'],
    ],
  },
  {
    name: 'penjualan',
    title: 'Penjualan (per nota)',
    sql: `SELECT s.*, o.name AS location, u.name AS cashier, c.name AS customer FROM sales s
      LEFT JOIN locations o ON o.id = s.location_id LEFT JOIN users u ON u.id = s.user_id
      LEFT JOIN customers c ON c.id = s.customer_id ORDER BY s.at, s.number`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Cabang', 'location'],
      ['Kasir', 'cashier'],
      ['Pelanggan', 'customer'],
      ['Status', 'status'],
      ['Status bayar', 'payment_status'],
      ['Subtotal', 'subtotal'],
      ['Diskon', 'discount_total'],
      ['Pajak', 'tax_total'],
      ['Total', 'grand_total'],
      ['Dibayar', 'paid_total'],
      ['Sisa tagihan', 'due_amount'],
      ['Direfund', 'refunded_total'],
      ['Catatan', 'note'],
      ['Alasan void', 'void_reason'],
    ],
  },
  {
    name: 'penjualan_item',
    title: 'Penjualan (per barang)',
    sql: `SELECT l.*, s.number, s.at, s.status,
        coalesce(l.line_discount, 0) + coalesce(l.cart_discount_share, 0) AS discount
      FROM sale_items l JOIN sales s ON s.id = l.sale_id ORDER BY s.at, s.number, l.id`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Status nota', 'status'],
      ['Barang / layanan', 'name_snapshot'],
      ['SKU', 'sku'],
      ['Qty', 'qty_milli', 'qty'],
      ['Harga satuan', 'unit_price'],
      ['Diskon', 'discount'],
      ['Total', 'total'],
      ['Qty direfund', 'refunded_qty_milli', 'qty'],
      ['Catatan', 'note'],
    ],
  },
  {
    name: 'pembayaran',
    title: 'Pembayaran penjualan',
    sql: `SELECT p.*, s.number FROM payments p LEFT JOIN sales s ON s.id = p.sale_id
      ORDER BY p.at, p.id`,
    columns: [
      ['No. nota', 'number'],
      ['Waktu', 'at'],
      ['Metode', 'method'],
      ['Jumlah', 'amount'],
      ['Referensi', 'reference'],
      ['Verifikasi', 'verification_status'],
    ],
  },
  {
    name: 'pengeluaran',
    title: 'Pengeluaran',
    sql: `SELECT e.*, a.name AS account, o.name AS location FROM expenses e
      LEFT JOIN cash_accounts a ON a.id = e.account_id LEFT JOIN locations o ON o.id = e.location_id
      ORDER BY e.at, e.number`,
    columns: [
      ['No.', 'number'],
      ['Waktu', 'at'],
      ['Kategori', 'category'],
      ['Jumlah', 'amount'],
      ['Dibayar dari', 'account'],
      ['Penerima', 'payee'],
      ['Catatan', 'note'],
      ['Cabang', 'location'],
      ['Prive pemilik', 'prive', 'bool'],
      ['Dibatalkan', 'voided_at'],
    ],
  },
  {
    name: 'piutang',
    title: 'Piutang pelanggan',
    sql: `SELECT r.*, c.name AS customer, s.number AS sale_number, r.amount - r.paid_amount AS remaining
      FROM receivables r LEFT JOIN customers c ON c.id = r.customer_id
      LEFT JOIN sales s ON s.id = r.sale_id ORDER BY r.at, r.number`,
    columns: [
      ['No.', 'number'],
      ['Pelanggan', 'customer'],
      ['No. nota', 'sale_number'],
      ['Tanggal', 'at'],
      ['Jatuh tempo', 'due_date'],
      ['Jumlah', 'amount'],
      ['Dibayar', 'paid_amount'],
      ['Sisa', 'remaining'],
      ['Status', 'status'],
      ['Catatan', 'note'],
    ],
  },
]
