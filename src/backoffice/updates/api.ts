import type { AppContext } from '../../store/app-context'
import { changeChannel, checkForUpdate, reevaluateUpdate } from './check-update'
import { copyMakers } from './copy-makers'
import { cancelDownload, installUpdate, resumeAfterPermission } from './install-update'
import { postponeUpdate, requireUpdate } from './offer-update'
import { mayUpdateQuietly } from './quiet-update'
import { requiredUpdate, updatePage } from './update-page'
import { ownApp, updateState } from './update-state'

/** Open to everybody: an app that is too old lets nobody sign in. */
export const updatesApi = {
  page: updatePage,
  required: requiredUpdate,
  copyMakers: ({ db }: AppContext) => copyMakers(db),
  /** Somebody opened the page: what is known shows at once, and a failure is nobody's concern. */
  async look(app: AppContext) {
    await reevaluateUpdate(app)
    if (!updateState(app).offer) await checkForUpdate(app)
  },
  check: (app: AppContext) => checkForUpdate(app, { isAsked: true }),
  /** The browser has fetched another version. */
  newVersionCame: (app: AppContext) => checkForUpdate(app),
  changeChannel,
  install: installUpdate,
  cancelDownload,
  resumeAfterPermission,
  openInstallSettings: (app: AppContext) => ownApp(app).phone.update.openInstallSettings(),
  postpone: postponeUpdate,
  require: requireUpdate,
  mayUpdateQuietly,
}
