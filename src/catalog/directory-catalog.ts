import directory from './directory.json'
import otherBusinesses from './other-businesses.json'

/** Apart from the rest, because these long lists matter only to the public directory. */
export const directoryCatalog = { ...directory, ...otherBusinesses }
