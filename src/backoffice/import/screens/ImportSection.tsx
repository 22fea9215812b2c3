/*
 * Draws a titled card with one row that leads to /impor, if the import state held by the core
 * allows it.
 */
import UploadFile from '@mui/icons-material/UploadFile'
import { Card } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { PaddedSectionTitle } from '../../../ui/rows'

/** On the page of backups; nothing for who may not import. */
export function ImportSection() {
  const isAllowed = useCore((core) => core.dataImport.isAllowed)
  // Falsy data hides title and card together, so no empty heading is left on the page.
  if (!isAllowed.data) return null
  return (
    <section>
      <PaddedSectionTitle>Impor data</PaddedSectionTitle>
      <Card>
        <ListRow
          inItem
          icon={UploadFile}
          title="Impor data (Excel/CSV)"
          details="Pindah dari aplikasi lain: pelanggan, produk, saldo awal"
          to="/impor"
          testId="settings-import"
        />
      </Card>
    </section>
  )
}
