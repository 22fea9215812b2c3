/*
 * Shows the stored QRIS picture and lets permitted users replace or remove it. A new picture goes
 * from the gallery picker straight to the core, which writes the file and then the setting.
 */
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import { Box, Button, Typography } from '@mui/material'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { PaymentSettingsView } from '../payment-settings'
import { StoredQrisPicture } from './PayTo'

// A printed poster has to stay readable for the buyer's camera.
const sharp = { maxWidth: 1600, quality: 92 }

/**
 * The remove button depends on the stored path and not on the loaded bytes, so a path without a
 * picture can still be cleared.
 */
export function QrisPicture({ qrisImagePath, qrisPicture, mayChange }: PaymentSettingsView) {
  const choose = useAction(
    (core) => async () => {
      const picture = await pickPhoto('gallery', sharp)
      // Nothing is saved when the picker gives no picture.
      if (picture) await core.business.saveQrisPicture(picture)
      // Tells the text function below whether something was saved: a cancelled choice gives false
      // and so an empty message instead of 'Gambar QRIS disimpan'.
      return picture !== undefined
    },
    (isSaved) => (isSaved ? 'Gambar QRIS disimpan' : ''),
  )
  const remove = useAction((core) => core.business.removeQrisPicture)
  return (
    <>
      <PaddedSectionTitle>Gambar QRIS toko</PaddedSectionTitle>
      {qrisPicture ? (
        <StoredQrisPicture picture={qrisPicture} />
      ) : (
        <Typography color="textSecondary">
          Belum ada. Pilih foto/gambar QRIS dari galeri (disimpan di HP ini).
        </Typography>
      )}
      <Box sx={{ display: 'flex', gap: 1, pt: 1.5 }}>
        <Button
          variant="outlined"
          startIcon={<ImageOutlined />}
          onClick={() => choose.run()}
          disabled={!mayChange || choose.busy}
          data-testid="qris-pick"
        >
          Pilih gambar
        </Button>
        {qrisImagePath && (
          <Button
            onClick={() => remove.run()}
            disabled={!mayChange || remove.busy}
            data-testid="qris-remove"
          >
            Hapus
          </Button>
        )}
      </Box>
    </>
  )
}
