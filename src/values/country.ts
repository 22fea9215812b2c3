/** A place without a country lies in Indonesia. */
export const isIndonesiaCode = (code: string | null | undefined) => !code || code === 'ID'
