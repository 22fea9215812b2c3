/** The store's database, on the phone and in the folder of the sample store. */
export const DATABASE = '/dravio.db'
export const DEMO_FOLDER = 'kos-contoh'
