/*
 * Shows the shop's QRIS picture and lets those with mayChange pick another one from the gallery or
 * remove it. Picking and removing are separate actions, each disabling its own button while it
 * runs. The picture arrives as bytes, which StoredPicture turns into a URL the browser can draw.
 */
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import { Box, Button, Typography } from '@mui/material'
import { useEffect, useState } from 'react'
import { pickPhoto } from '../../platform/pickers'
import { useAction } from '../../ui/core'
import { PaddedSectionTitle } from '../../ui/rows'
import { showErrorSnack } from '../../ui/snackbar'
import type { PaymentSettingsView } from '../payment-settings'

// A printed poster has to stay readable for the buyer's camera.
const sharp = { maxWidth: 1600, quality: 92 }

/**
 * The preview depends on the bytes and the remove button on the path, so a path without a readable
 * picture can still be removed.
 */
export function QrisPicture({ qrisImagePath, qrisPicture, mayChange }: PaymentSettingsView) {
  const save = useAction((core) => core.profile.saveQrisPicture, 'Gambar QRIS disimpan')
  const remove = useAction((core) => core.profile.removeQrisPicture)
  const choose = async () => {
    // A failed pick ends in a snack instead of a rejected promise, and without a picture nothing
    // is saved.
    const picture = await pickPhoto('gallery', sharp).catch(showErrorSnack)
    if (picture) await save.run(picture)
  }
  return (
    <>
      <PaddedSectionTitle>Gambar QRIS toko</PaddedSectionTitle>
      {qrisPicture ? (
        <StoredPicture picture={qrisPicture} />
      ) : (
        <Typography color="textSecondary">
          Belum ada. Pilih foto/gambar QRIS dari galeri (disimpan di HP ini).
        </Typography>
      )}
      <Box sx={{ display: 'flex', gap: 1, pt: 1.5 }}>
        <Button
          variant="outlined"
          startIcon={<ImageOutlined />}
          onClick={choose}
          disabled={!mayChange || save.busy}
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

function StoredPicture({ picture }: { picture: Uint8Array }) {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    // An object URL keeps its blob in memory until it is revoked, so the cleanup runs whenever the
    // picture changes or leaves the screen.
    const current = URL.createObjectURL(new Blob([picture as Uint8Array<ArrayBuffer>]))
    setUrl(current)
    return () => URL.revokeObjectURL(current)
  }, [picture])
  return (
    <Box
      component="img"
      src={url}
      alt="Gambar QRIS toko"
      sx={{ display: 'block', height: 220, maxWidth: '100%', objectFit: 'contain' }}
    />
  )
}
