/*
 * Offers the capture of a position as an API object.
 */
import { captureGpsFix } from './gps-fix'

export const mapPointApi = { captureGpsFix }
