import type { StoreService } from '../../store/store-service'
import { kosFeatureOn } from '../settings/kos-settings'
import { recentFeedbackSummary, tenthsText } from './feedback-stats'
import { riskDays } from './leaving-risk'

/** In tenths: below four of five somebody should look into it, below three at once. */
const [GOOD, BAD] = [40, 30]

/** What the home says of tenants who are unhappy or may leave. */
export function feedbackAlerts({ db }: StoreService) {
  if (!kosFeatureOn(db, 'survey')) return []
  const { avg10, answers, atRisk } = recentFeedbackSummary(db)
  return [
    ...(avg10 !== null && avg10 < GOOD
      ? [
          {
            kind: 'SATISFACTION',
            text: `Nilai penghuni 30 hari ${tenthsText(avg10)} dari 5 (${answers} jawaban)`,
            urgent: avg10 < BAD,
          },
        ]
      : []),
    ...(atRisk > 0
      ? [
          {
            kind: 'RISK',
            text: `${atRisk} kamar berisiko pindah (kontrak habis ${riskDays} hari lagi atau kurang)`,
            urgent: true,
          },
        ]
      : []),
  ]
}
