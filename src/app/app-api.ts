import type { UpdateNotice } from '../backoffice/updates/offer-update'
import { updateState } from '../backoffice/updates/update-state'
import type { AppContext } from '../store/app-context'
import { type FirstScreen, firstScreen, isStoreSetUp } from '../store/first-screen'
import { replyNotice, replyNoticeShown } from '../sync/support/reply-notice'
import { takeTappedPage, tappedMessage } from './follow-messages'

export const appApi = {
  /** One that may not be used any more shows nothing else. */
  firstScreen: (app: AppContext): FirstScreen =>
    updateState(app).isRequired ? 'update' : firstScreen(app),
  /** null: there is nothing to say. */
  async updateNotice(app: AppContext): Promise<UpdateNotice | null> {
    if (!updateState(app).offer) return null
    const { updateNotice } = await import('../backoffice/updates/offer-update')
    return updateNotice(app)
  },
  /** Also while the sample store is shown. */
  hasOwnStore: ({ db, own }: AppContext) => isStoreSetUp(own?.db ?? db),
  isDemo: (app: AppContext) => app.own !== undefined,
  enterDemo: async (app: AppContext): Promise<unknown> => (await import('./demo')).openDemo(app),
  leaveDemo: async (app: AppContext): Promise<unknown> => (await import('./demo')).leaveDemo(app),
  /** An error that the page caught; the log counts it like the core's own. */
  reportError: (app: AppContext, error: Error) => app.errorLog.report(error, 'page'),
  tappedMessage,
  takeTappedPage,
  replyNotice,
  replyNoticeShown,
  setForeground: (app: AppContext, inForeground: boolean) => app.work.setForeground(inForeground),
}
