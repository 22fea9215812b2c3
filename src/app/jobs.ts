import type { AppContext } from '../store/app-context'
import { type Job, MINUTE } from '../store/periodic-work'

/** All that the app does by itself while it is open. */
export const jobs = (app: AppContext): Job[] => [
  {
    run: () => app.errorLog.save(),
    firstAfter: MINUTE,
    every: MINUTE,
    inBackground: true,
  },
]
