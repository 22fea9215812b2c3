import type { AppContext } from '../store/app-context'
import { firstScreen } from '../store/first-screen'

export const appApi = {
  firstScreen,
  isDemo: (app: AppContext) => app.own !== undefined,
  enterDemo: async (app: AppContext): Promise<unknown> => (await import('./demo')).openDemo(app),
  leaveDemo: async (app: AppContext): Promise<unknown> => (await import('./demo')).leaveDemo(app),
  /** An error that the page caught; the log counts it like the core's own. */
  reportError: (app: AppContext, error: Error) => app.errorLog.report(error, 'page'),
  setForeground: (app: AppContext, inForeground: boolean) => app.work.setForeground(inForeground),
}
