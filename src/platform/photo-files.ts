import { newId } from '../db/ids'
import { AppError } from '../values/app-error'
import { sha256Hex } from '../values/hash'
import type { Files } from './files'
import { stripPhotoMetadata } from './photo-metadata'

const MAX_BYTES = 8 * 1024 * 1024

/** What the row of a stored photo says about its file. */
export interface PhotoFile {
  id: string
  bytes: number
  sha256: string
}

/**
 * Writes the files of some pictures, without what the camera noted in them, and then has `keep`
 * store their rows. When anything fails, no file stays.
 */
export async function savePhotoFiles<T>(
  files: Files,
  pathOf: (id: string) => string,
  pictures: readonly Uint8Array[],
  keep: (photos: PhotoFile[]) => T | Promise<T>,
  idOfNext = newId,
): Promise<T> {
  const photos = pictures.map(cleanPhoto).map((clean) => ({ id: idOfNext(), clean }))
  try {
    for (const { id, clean } of photos) await files.write(pathOf(id), clean)
    return await keep(
      photos.map(({ id, clean }) => ({ id, bytes: clean.length, sha256: sha256Hex(clean) })),
    )
  } catch (error) {
    await Promise.allSettled(photos.map(({ id }) => files.remove(pathOf(id))))
    throw error
  }
}

/** Without what the camera noted in it; an error when it is no picture that can be kept. */
export function cleanPhoto(picture: Uint8Array) {
  if (picture.length === 0) throw new AppError('INVALID', 'Foto kosong')
  if (picture.length > MAX_BYTES) throw new AppError('INVALID', 'Foto terlalu besar (maks. 8 MB)')
  const clean = stripPhotoMetadata(picture)
  if (!clean) throw new AppError('INVALID', 'Gambar ini tidak bisa dibaca. Pilih gambar lain.')
  return clean
}
