import { signedIn } from '../../store/calls'
import { applyKosImport } from './apply-import'
import { checkKosImport } from './check-import'
import { kosImportTemplate } from './import-template'

export const kosImportApi = signedIn({
  template: kosImportTemplate,
  check: checkKosImport,
  apply: applyKosImport,
})
