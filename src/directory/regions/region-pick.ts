/** One level of where a place lies. Those of Indonesia have a code, those of other countries an id. */
export interface RegionRef {
  /** '': the source has none. */
  id: string
  /** '': the source has none. */
  code: string
  name: string
}

/** What somebody chose: the levels that are known of it, from the province down to the village. */
export interface RegionPick {
  region?: RegionRef | undefined
  city?: RegionRef | undefined
  area?: RegionRef | undefined
  subArea?: RegionRef | undefined
  /** "Asia/Kuala_Lumpur" */
  timezone?: string | undefined
  /** "Cibiru, Kota Bandung, Jawa Barat" */
  label: string
}

/** The smallest region that is known: the village rather than its city. */
export const smallestRegion = ({ region, city, area, subArea }: RegionPick) =>
  subArea ?? area ?? city ?? region
