import type { AppContext } from '../store/app-context'
import { firstScreen, isStoreSetUp } from '../store/first-screen'
import { replyNotice, replyNoticeShown } from '../sync/support/reply-notice'
import { takeTappedPage, tappedMessage } from './follow-messages'

export const appApi = {
  firstScreen,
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
