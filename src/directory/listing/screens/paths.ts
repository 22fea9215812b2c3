/** The page of a building's public profile. */
export const directoryProfilePath = (locationId: string) => `/cabang/${locationId}/peta`
