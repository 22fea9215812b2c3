/*
 * Gathers the calls of the import: target takes the app itself, while template, check and apply
 * are wrapped by signedIn.
 */
import type { AppContext } from '../../store/app-context'
import { signedIn } from '../../store/calls'
import { applyKosImport } from './apply-import'
import { checkKosImport, importTarget } from './check-import'
import { kosImportTemplate } from './import-template'

export const kosImportApi = {
  target: (app: AppContext) => importTarget(app.store(), app.own !== undefined),
  ...signedIn({ template: kosImportTemplate, check: checkKosImport, apply: applyKosImport }),
}
