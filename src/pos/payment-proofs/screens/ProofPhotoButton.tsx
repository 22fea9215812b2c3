/*
 * Lets a user attach a photo to a payment, from a button through a sheet with two sources to the
 * saved proof. The button only opens the sheet; a choice there closes it and starts the save
 * action, which waits for the picker and then hands the picture to the core. Backing out of the
 * picker is no failure: nothing is saved, and neither the done text nor onSaved follows.
 */
import AddAPhotoOutlined from '@mui/icons-material/AddAPhotoOutlined'
import CameraAltOutlined from '@mui/icons-material/CameraAltOutlined'
import PhotoLibraryOutlined from '@mui/icons-material/PhotoLibraryOutlined'
import { Button, type ButtonProps, List } from '@mui/material'
import { useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { BottomSheet } from '../../../ui/BottomSheet'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { AppError } from '../../../values/app-error'
import type { ProofSource } from '../payment-proofs'

interface ProofPhotoButtonProps extends ButtonProps {
  /**
   * Spread into the save call beside the picture and its source.
   */
  payment: { saleId: string; paymentId: string }
  doneText: string
  /**
   * Called after the save has finished, and not when the picker gave no picture.
   */
  onSaved?: () => void
  testId: string
}

/** Takes or picks a photo and keeps it as the proof of a payment, in place of the one before. */
export function ProofPhotoButton({
  payment,
  doneText,
  onSaved,
  testId,
  ...button
}: ProofPhotoButtonProps) {
  const [asks, setAsks] = useState(false)
  // The first function does the work and the second turns its result into the text to show, so
  // false from a cancelled pick leaves doneText out.
  const save = useAction(
    (core) => async (source: ProofSource) => {
      const picture = await pickProofPhoto(source)
      if (picture) await core.paymentProofs.save({ ...payment, picture, source })
      return picture !== undefined
    },
    (isSaved) => (isSaved ? doneText : ''),
  )
  const pick = async (source: ProofSource) => {
    // The sheet goes before the picker opens, so it does not wait behind it.
    setAsks(false)
    if ((await save.run(source))?.value) onSaved?.()
  }
  // The caller's props are spread last, so a passed disabled or onClick replaces the one set here.
  return (
    <>
      <Button
        startIcon={<AddAPhotoOutlined />}
        onClick={() => setAsks(true)}
        disabled={save.busy}
        data-testid={testId}
        {...button}
      />
      {asks && <SourceSheet onPick={pick} onClose={() => setAsks(false)} />}
    </>
  )
}

const limits = { maxWidth: 1600, maxHeight: 1600 }

/**
 * Gives undefined when no picture was chosen; an empty one counts as none.
 */
async function pickProofPhoto(source: ProofSource) {
  const isCamera = source === 'CAMERA'
  try {
    // The await has to stay inside the try, or a rejected picker would pass the catch by.
    const picture = await (isCamera
      ? pickPhoto('camera', { ...limits, quality: 70 })
      : pickPhoto('gallery', { ...limits, quality: 80 }))
    return picture?.length ? picture : undefined
  } catch (error) {
    // Such as a file that is no picture, which says so itself.
    if (error instanceof AppError) throw error
    const what = isCamera ? 'Kamera' : 'Galeri'
    // Both sources share this code; only the message tells camera from gallery.
    throw new AppError('CAMERA', `${what} tidak bisa dibuka: ${String(error)}`)
  }
}

interface SourceSheetProps {
  onPick: (source: ProofSource) => void
  onClose: () => void
}

function SourceSheet({ onPick, onClose }: SourceSheetProps) {
  const title = 'Foto bukti bayar'
  return (
    <BottomSheet title={title} onClose={onClose}>
      <List sx={{ pb: 2 }}>
        <ListRow
          icon={CameraAltOutlined}
          title="Ambil foto"
          onClick={() => onPick('CAMERA')}
          trailing={null}
          testId="proof-camera"
        />
        <ListRow
          icon={PhotoLibraryOutlined}
          title="Pilih dari galeri"
          onClick={() => onPick('GALLERY')}
          trailing={null}
          testId="proof-gallery"
        />
      </List>
    </BottomSheet>
  )
}
