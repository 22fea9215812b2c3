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
})

async function problemOf({ code }: GeolocationPositionError): Promise<LocationProblem> {
  if (code === GeolocationPositionError.TIMEOUT) return 'timeout'
  if (code !== GeolocationPositionError.PERMISSION_DENIED) return 'failed'
  const { state } = await navigator.permissions.query({ name: 'geolocation' })
  // Whoever only closed the question can be asked again.
  return state === 'denied' ? 'deniedForever' : 'denied'
}
