export type ProspectStatus = 'BARU' | 'SURVEI' | 'DIPESAN' | 'MASUK' | 'BATAL'

/** In the order in which most people go through them. */
export const prospectStatusLabels: Record<ProspectStatus, string> = {
  BARU: 'Baru',
  SURVEI: 'Sudah survei',
  DIPESAN: 'Dipesan',
  MASUK: 'Sudah masuk',
  BATAL: 'Batal',
}

export const isProspectStatus = (status: string): status is ProspectStatus =>
  Object.hasOwn(prospectStatusLabels, status)
