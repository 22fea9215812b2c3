import CameraAltOutlined from '@mui/icons-material/CameraAltOutlined'
import Check from '@mui/icons-material/Check'
import { Button, type ButtonProps } from '@mui/material'
import { useRef, useState } from 'react'
import { pickPhoto } from '../../../platform/pickers'
import { useAction } from '../../../ui/core'

/** What is seen right now, such as a meter or a damage; nothing when the camera was left. */
export const captureCameraPhotoBytes = () => pickPhoto('camera', { maxWidth: 1280, quality: 80 })

/** One photo that waits to be saved with a form; a new one takes its place. */
export function useCameraPhoto(pick = captureCameraPhotoBytes) {
  const [photo, setPhoto] = useState<Uint8Array>()
  const latest = useRef<Promise<Uint8Array | undefined>>(undefined)
  const camera = useAction(() => pick)
  const take = async () => {
    latest.current = camera.run().then((done) => done?.value ?? photo)
    setPhoto(await latest.current)
  }
  /** The phone reads a large picture for a second or two; who saves meanwhile has it, too. */
  const ready = async () => latest.current
  return { photo, take, ready, busy: camera.busy }
}

interface CameraPhotoButtonProps extends ButtonProps {
  camera: ReturnType<typeof useCameraPhoto>
  /** While there is no photo. */
  label: string
  doneLabel?: string
  testId: string
}

export const CameraPhotoButton = ({
  camera,
  label,
  doneLabel = 'Foto tersimpan',
  testId,
  ...button
}: CameraPhotoButtonProps) => (
  <Button
    startIcon={camera.photo ? <Check /> : <CameraAltOutlined />}
    onClick={camera.take}
    disabled={camera.busy}
    data-testid={testId}
    {...button}
  >
    {camera.photo ? doneLabel : label}
  </Button>
)
