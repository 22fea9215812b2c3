import { degreesText, type MapPoint } from './map-point'

const MAPS_PAGE = 'https://www.google.com/maps/search/'

/** Phones with a maps app open it there. */
export function mapsPageUrl({ latitudeE6, longitudeE6 }: MapPoint) {
  const query = `${degreesText(latitudeE6)},${degreesText(longitudeE6)}`
  return `${MAPS_PAGE}?${new URLSearchParams({ api: '1', query })}`
}
