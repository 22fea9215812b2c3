/*
 * Offers the support screens their calls as one object. Two of them, the form's data and its
 * submission, stand outside signedIn, so that a report can be made without a session; the others
 * go through it. The calls written here that act on one report look it up by key first, then note
 * something locally or call the support service.
 */
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import type { StoreService } from '../../store/store-service'
import { pullTickets } from './pull-tickets'
import { fetchReply } from './refresh-support'
import { removeRefused, sendRefusedAgain } from './refused-parts'
import { helpPage, reportList, reportPage, requireTicket } from './report-views'
import { sendQueued } from './send-queue'
import { reportHindrance, sendReply, submitReport } from './submit-report'
import { cacheTickets, noteSeen } from './support-cache'
import { callForTicket } from './support-call'
import { technicalInfo } from './technical-info'
import { findTicket, teamMessageCount } from './tickets'

export const supportApi = {
  /** Problems also come before anybody can sign in. */
  async reportForm(app: AppContext, lastScreen: string, locale: string) {
    return {
      locked: reportHindrance(app),
      needsWhatsApp: await app.cloud.needsToken(),
      canFollow: app.session !== undefined,
      info: await technicalInfo(app, lastScreen, locale),
    }
  },
  submitReport,
  ...signedIn({
    helpPage,
    reportList,
    reportPage,
    async refresh(store: StoreService) {
      // Sending goes first, so that the pull can already bring answers to what was queued; true
      // skips the pause between pulls.
      await sendQueued(store)
      await pullTickets(store, true)
    },
    fetchReply,
    markSeen({ db, session }: StoreService, key: string) {
      const ticket = findTicket(db, session, key)
      // What was seen is noted by report number, so a report that has none yet is passed over.
      if (ticket?.number) noteSeen(db, ticket.number, teamMessageCount(ticket))
    },
    async reply(store: StoreService, key: string, text: string) {
      const { number } = requireTicket(store, key)
      if (number) await sendReply(store, number, text)
    },
    async setDone(store: StoreService, key: string, isDone: boolean) {
      const { number } = requireTicket(store, key)
      // The number is encoded to stay one path segment: "A/1" closes at "/A%2F1/close".
      const path = `/${encodeURIComponent(number ?? '')}/${isDone ? 'close' : 'reopen'}`
      cacheTickets(store.db, [await callForTicket(store, path, {})])
    },
    sendRefusedAgain,
    removeRefused,
  }),
}
