/** Of the sample store, among the phone's own databases and files. */
export const DEMO_FOLDER = 'kos-contoh'
