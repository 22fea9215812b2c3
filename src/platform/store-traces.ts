/** What tells of this phone's store without opening its database. */

/** Where SQLite keeps its files in the phone's storage. */
const DATABASE_FOLDER = '.opfs-sahpool'

/** A phone that has never held a database is a new one. */
export async function hasDatabaseFolder() {
  const storage = await navigator.storage.getDirectory()
  return storage.getDirectoryHandle(DATABASE_FOLDER).then(
    () => true,
    (error) => error.name !== 'NotFoundError',
  )
}

const NOTE = 'has-store'

/** Outside of the database: when that is damaged or gone, the phone must not look like a new one. */
export const noteStore = () => localStorage.setItem(NOTE, 'yes')

export const isStoreNoted = () => localStorage.getItem(NOTE) !== null
