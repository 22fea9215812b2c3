/*
 * Takes the phone's current position as a map point, and judges and formats its accuracy. Problems
 * come back as strings in place of a fix, so callers tell the two apart by type and need no catch.
 */
import { directoryCatalog } from '../../catalog/directory-catalog'
import type { LocationProblem } from '../../platform/location'
import type { AppContext } from '../../store/app-context'
import { groupDigits } from '../../values/money'
import { roundHalfUp } from '../../values/rounding'
import { degreesToE6, type MapPoint } from './map-point'

/** Where the phone is, taken for a point on the map. */
export interface GpsFix extends MapPoint {
  /** Radius in metres in which the phone surely is. */
  accuracy: number
}

export type GpsProblem = LocationProblem

export type GpsResult = GpsFix | GpsProblem

const TIME_LIMIT_MS = 20_000

export async function captureGpsFix({ phone }: AppContext): Promise<GpsResult> {
  try {
    // The phone reports expected problems as a string, which is passed on unchanged.
    const position = await phone.location.current(TIME_LIMIT_MS)
    if (typeof position === 'string') return position
    return {
      latitudeE6: degreesToE6(position.latitude),
      longitudeE6: degreesToE6(position.longitude),
      accuracy: position.accuracyM,
    }
  } catch {
    // Whatever is thrown, by the phone or in the conversion, ends as this one problem.
    return 'failed'
  }
}

/**
 * The limit itself still counts as good.
 */
export const isGoodGpsAccuracy = (accuracy: number) =>
  accuracy <= directoryCatalog.storeCategories.gpsGoodAccuracyM

/** "± 2.500 m" */
export const formatAccuracyMetres = (accuracy: number) =>
  `± ${groupDigits(Math.max(0, roundHalfUp(accuracy)))} m`
