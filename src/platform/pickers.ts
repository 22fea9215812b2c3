import { AppError } from '../values/app-error'

export interface PhotoLimits {
  maxWidth: number
  maxHeight?: number
  /** Of the JPEG, up to 100. */
  quality: number
}

/**
 * One photo from the rear camera or the gallery: a JPEG, upright, and without what the camera notes
 * in it. Nothing when the user gives none. The picker opens no later than a few seconds after a tap.
 */
export async function pickPhoto(source: 'camera' | 'gallery', limits: PhotoLimits) {
  const file = await pick('image/*', source === 'camera')
  return file && jpegOf(file, limits)
}

/**
 * One file, of any kind if none is named. Nothing when the user picks none. Its content is not read
 * yet: it may be a film of gigabytes, so look at its size, name and first bytes before the rest.
 */
export const pickFile = (accept?: string) => pick(accept)

function pick(accept = '', fromCamera = false) {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = accept
  if (fromCamera) input.setAttribute('capture', 'environment')
  // The browser may clear away an input outside the page while the camera is open.
  input.hidden = true
  document.body.append(input)
  return new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.showPicker()
  }).finally(() => input.remove())
}

async function jpegOf(file: File, { maxWidth, maxHeight = Infinity, quality }: PhotoLimits) {
  const photo = await createImageBitmap(file).catch(() => {
    throw new AppError('INVALID', 'Gambar ini tidak bisa dibaca. Pilih gambar lain.')
  })
  const scale = Math.min(1, maxWidth / photo.width, maxHeight / photo.height)
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(photo.width * scale)),
    Math.max(1, Math.round(photo.height * scale)),
  )
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white' // shows through where a picture is transparent
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(photo, 0, 0, canvas.width, canvas.height)
  photo.close()
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 })
  return new Uint8Array(await jpeg.arrayBuffer())
}
