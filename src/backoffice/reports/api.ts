/*
 * Offers loading and saving of the daily report form through signedIn.
 */
import { signedIn } from '../../store/calls'
import { dailyEmailForm, saveDailyEmail } from './daily-email-form'

export const dailyReportApi = signedIn({ form: dailyEmailForm, save: saveDailyEmail })
