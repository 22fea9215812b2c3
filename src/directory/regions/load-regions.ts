/*
 * Loads the regions file through the platform's appFile and shares the parsed dataset, one for
 * each appFile function, among its callers.
 */
import type { AppFile } from '../../platform/app-file'
import { AppError } from '../../values/app-error'
import { parseRegionsDataset, type RegionsDataset } from './regions-dataset'
import regionsFile from './regions-id.json?url'

/**
 * Holds the promise, not the result, so searches that start during loading share one read.
 */
const loaded = new WeakMap<AppFile, Promise<RegionsDataset>>()

/** Read once, when a region is first searched; after a failure the next search tries again. */
export function loadRegionsDataset({ appFile }: { appFile: AppFile }): Promise<RegionsDataset> {
  const known = loaded.get(appFile)
  if (known) return known
  const dataset = appFile(regionsFile).then(parseRegionsDataset)
  const loading = dataset.catch((error) => {
    // Runs only after the set below, since a catch handler is called later; the failed promise
    // therefore doesn't stay.
    loaded.delete(appFile)
    throw new AppError(
      'REGIONS_NOT_LOADED',
      'Data wilayah belum bisa dimuat. Periksa koneksi internet, lalu coba lagi.',
      String(error),
    )
  })
  loaded.set(appFile, loading)
  return loading
}
