import { signedIn } from '../../store/calls'
import { applyKosImport } from './apply-import'
import { checkKosImport, importTarget } from './check-import'
import { kosImportTemplate } from './import-template'

export const kosImportApi = signedIn({
  template: kosImportTemplate,
  target: importTarget,
  check: checkKosImport,
  apply: applyKosImport,
})
