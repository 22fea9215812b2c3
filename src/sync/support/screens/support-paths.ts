export const supportPaths = {
  help: '/bantuan',
  newReport: '/bantuan/lapor',
  reports: '/bantuan/laporan',
  report: (key: string) => `/bantuan/laporan/${encodeURIComponent(key)}`,
  /** For a tapped notification: the reply may still have to be fetched. */
  reply: (number: string) => `/bantuan/laporan/${encodeURIComponent(number)}?baru=1`,
}

/** From where somebody reports; the makers see it as the last screen. */
export type ReportSource = 'help' | 'support_list' | 'support_ticket' | 'error'

/** The state with which the form of a new report opens. */
export interface ReportStart {
  source: ReportSource
  category?: string
  story?: string
}

const LONGEST_MESSAGE = 1_000

export const startAfterError = (message: string): ReportStart => ({
  source: 'error',
  category: 'APP_ERROR',
  story: `Muncul pesan: ${message.slice(0, LONGEST_MESSAGE)}`,
})
