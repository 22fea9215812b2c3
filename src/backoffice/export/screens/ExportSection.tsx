/*
 * Shows the row that starts the full export, and only to users who may manage backups. The core
 * answers that question first; a tap then runs the export through useDelivery, whose busy flag
 * changes the title and disables the row while a run is under way.
 */
import TableChartOutlined from '@mui/icons-material/TableChartOutlined'
import { Card } from '@mui/material'
import { useCore } from '../../../ui/core'
import { useDelivery } from '../../../ui/delivery'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'

/** On the page of backups; nothing for who may not take the data away. */
export function ExportSection() {
  const isAllowed = useCore((core) => core.dataExport.isAllowed)
  const exportAll = useDelivery((core) => core.dataExport.all)
  // Also covers the time before the answer is in, so the section does not flash up for users
  // without the right.
  if (!isAllowed.data) return null
  return (
    <section>
      <PaddedSectionTitle>Ekspor semua data</PaddedSectionTitle>
      <Card>
        <ListRow
          inItem
          icon={TableChartOutlined}
          title={exportAll.busy ? 'Menyiapkan file…' : 'Ekspor ke Excel (.zip)'}
          details="Pelanggan, produk, stok, penjualan, order, pengeluaran, piutang + salinan semua tabel. Bisa dibuka di Excel / Google Sheets atau dibawa ke aplikasi lain. PIN pengguna tidak ikut. Untuk pindah HP, pakai backup."
          lines={8}
          trailing={null}
          disabled={exportAll.busy}
          onClick={() => exportAll.run()}
          testId="export-all"
        />
      </Card>
    </section>
  )
}
