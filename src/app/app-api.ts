import type { AppContext } from '../store/app-context'
import { firstScreen } from '../store/first-screen'
import { DemoContext, leaveDemo, openDemo } from './demo'

export const appApi = (app: AppContext) => ({
  firstScreen: () => firstScreen(app),
  isDemo: () => app instanceof DemoContext,
  enterDemo: (): Promise<unknown> => openDemo(app),
  leaveDemo: (): Promise<unknown> => leaveDemo(app),
  /** An error that the page caught; the log counts it like the core's own. */
  reportError: (error: Error) => app.errorLog.report(error, 'page'),
  setForeground: (inForeground: boolean) => app.work.setForeground(inForeground),
})
