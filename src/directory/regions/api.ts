import type { AppContext } from '../../store/app-context'
import { isIndonesiaCode } from '../../values/country'
import { loadRegionsDataset } from './load-regions'
import type { RegionPick, RegionRef } from './region-pick'
import { pickOfEntry, regionPathLabel } from './regions-dataset'
import {
  pickOfRemote,
  refOf,
  remoteCountries,
  remoteSubareas,
  searchRemoteRegions,
} from './remote-regions'

/** Those of Indonesia lie on the phone; for other countries the cloud is asked. */
async function searchRegions(
  app: AppContext,
  text: string,
  country?: string | null,
): Promise<RegionPick[]> {
  if (!isIndonesiaCode(country)) {
    return (await searchRemoteRegions(app.cloud, text, country!)).map(pickOfRemote)
  }
  return (await loadRegionsDataset(app.phone)).search(text).map(pickOfEntry)
}

/** What codes of Indonesia stand for: { '32.73': 'Kota Bandung, Jawa Barat' } */
async function regionLabels({ phone }: AppContext, codes: readonly string[]) {
  const dataset = await loadRegionsDataset(phone)
  const entries = codes.map((code) => dataset.byCode(code)).filter((entry) => entry !== undefined)
  return Object.fromEntries(entries.map((entry) => [entry.code, regionPathLabel(entry)]))
}

export interface Country {
  code: string
  name: string
}

/** All but Indonesia, which can be chosen without a network. */
const otherCountries = async ({ cloud }: AppContext): Promise<Country[]> =>
  (await remoteCountries(cloud))
    .filter(({ code }) => code.length === 2 && code !== 'ID')
    .map(({ code, name }) => ({ code, name }))

export const regionsApi = {
  /** Ahead of a search, which then answers at once. */
  load: async ({ phone }: AppContext) => void (await loadRegionsDataset(phone)),
  search: searchRegions,
  labels: regionLabels,
  otherCountries,
  subareas: async ({ cloud }: AppContext, area: RegionRef) =>
    (await remoteSubareas(cloud, area)).map(refOf),
}
