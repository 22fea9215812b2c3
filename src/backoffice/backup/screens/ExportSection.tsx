/*
 * Offers the export of all data as one row. A tap has the core build the file and then sends it;
 * during both steps the row is disabled and shows a progress bar, so a second export can't start
 * from it.
 */
import TableViewOutlined from '@mui/icons-material/TableViewOutlined'
import { Card, LinearProgress } from '@mui/material'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'
import { sendFile } from '../../../ui/send-file'
import { appIdentity } from '../../../values/identity'

export function ExportSection() {
  // Sending is awaited inside the action, so exportAll.busy lasts until sending has ended and not
  // just until the file is built.
  const exportAll = useAction((core) => async () => {
    const file = await core.backups.exportAll()
    await sendFile(file, file.name, `Data ${appIdentity.productName}`)
  })
  return (
    <section>
      <PaddedSectionTitle>Ekspor semua data</PaddedSectionTitle>
      <Card>
        <ListRow
          inItem
          icon={TableViewOutlined}
          title="Ekspor ke Excel (.zip)"
          details={exportAll.busy ? 'Menyiapkan file…' : explanation}
          disabled={exportAll.busy}
          onClick={() => exportAll.run()}
          testId="export-all"
        />
        {exportAll.busy && <LinearProgress aria-hidden />}
      </Card>
    </section>
  )
}

/**
 * Shown while no export runs; the busy text takes its place during one.
 */
const explanation =
  'Pelanggan, produk, stok, penjualan, order, pengeluaran, piutang + salinan semua tabel. Bisa dibuka di Excel / Google Sheets atau dibawa ke aplikasi lain. PIN pengguna tidak ikut.\nUntuk pindah HP, pakai backup. Foto dan KTP tidak ikut. Simpan HP lama sampai tidak diperlukan.'
