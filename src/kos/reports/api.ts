/*
 * Collects the report calls in one object wrapped by signedIn; the keys are the names that callers
 * use.
 */
import { signedIn } from '../../store/calls'
import { heldDeposits } from './held-deposits'
import { reportPage, reportPdf, reportXlsx } from './report-page'
import { markRtReported, rtListPdf, rtListText, rtResidents } from './rt-residents'

export const reportsApi = signedIn({
  month: reportPage,
  pdf: reportPdf,
  xlsx: reportXlsx,
  heldDeposits,
  rtResidents,
  rtListText,
  rtListPdf,
  markRtReported,
})
