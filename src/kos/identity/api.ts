/*
 * Binds the identity card functions to the store through `signedIn`, so callers pass only the
 * customer and the data, under short names.
 */
import { signedIn } from '../../store/calls'
import { deleteTenantIdentityDoc } from './delete-identity-docs'
import {
  canOpenIdentityDocs,
  ktpWatermarkText,
  saveIdentityDoc,
  viewTenantIdPhoto,
  viewTenantNik,
} from './identity-docs'

export const identityApi = signedIn({
  canOpen: canOpenIdentityDocs,
  watermark: ktpWatermarkText,
  save: saveIdentityDoc,
  nik: viewTenantNik,
  photo: viewTenantIdPhoto,
  remove: deleteTenantIdentityDoc,
})
