import { signedIn } from '../../store/calls'
import { deleteTenantIdentityDoc } from './delete-identity-docs'
import {
  canOpenIdentityDocs,
  ktpWatermarkText,
  saveIdentityDoc,
  tenantIdentityState,
  viewTenantIdPhoto,
  viewTenantNik,
} from './identity-docs'

export const identityApi = signedIn({
  ofTenant: tenantIdentityState,
  canOpen: canOpenIdentityDocs,
  watermark: ktpWatermarkText,
  save: saveIdentityDoc,
  nik: viewTenantNik,
  photo: viewTenantIdPhoto,
  remove: deleteTenantIdentityDoc,
})
