import { Typography } from '@mui/material'
import { directoryHost } from '../../../values/identity'

/** All that everybody can see. Whoever is asked to publish a building reads it first. */
export const ConsentText = ({ testId }: { testId?: string }) => (
  <Typography variant="body2" color="textSecondary" data-testid={testId}>
    Nama, kategori, jam buka, lokasi, alamat, nomor WhatsApp, dan harga yang Anda tandai untuk
    outlet ini akan bisa dilihat siapa saja di aplikasi dan website Dravio ({directoryHost}) dan
    bisa muncul di Google. Matikan kapan saja untuk menghapusnya dari Dravio.
  </Typography>
)
