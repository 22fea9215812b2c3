import { appIdentity } from '../values/identity'
import { notAvailable } from './not-available'

export interface Position {
  latitude: number
  longitude: number
  /** Radius in metres in which the phone surely is. */
  accuracyM: number
}

export type LocationProblem = 'denied' | 'deniedForever' | 'serviceOff' | 'timeout' | 'failed'

export interface Location {
  /** One fresh position, as exact as the phone can. The user is asked for permission where needed. */
  current(timeLimitMs: number): Promise<Position | LocationProblem>
  /** The phone's own settings: of this app's permissions, or of its location service. */
  openSettings(page: 'app' | 'service'): Promise<void>
}

export const browserLocation = (): Location => ({
  current: (timeLimitMs) =>
    new Promise((resolve) => {
      navigator.geolocation.getCurrentPosition(
        ({ coords: { latitude, longitude, accuracy } }) =>
          resolve({ latitude, longitude, accuracyM: accuracy }),
        (error) => resolve(problemOf(error)),
        { enableHighAccuracy: true, maximumAge: 0, timeout: timeLimitMs },
      )
    }),
  async openSettings(page) {
    const place =
      page === 'app' ? `Aplikasi → ${appIdentity.productName} → Izin → Lokasi` : 'Lokasi'
    throw notAvailable(`Buka Pengaturan HP → ${place}.`)
  },
})

async function problemOf({ code }: GeolocationPositionError): Promise<LocationProblem> {
  if (code === GeolocationPositionError.TIMEOUT) return 'timeout'
  if (code !== GeolocationPositionError.PERMISSION_DENIED) return 'failed'
  const { state } = await navigator.permissions.query({ name: 'geolocation' })
  // Whoever only closed the question can be asked again.
  return state === 'denied' ? 'deniedForever' : 'denied'
}
