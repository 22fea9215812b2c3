/*
 * Gathers the calls for the inbox, tenants' files and transfer proofs behind `signedIn`. The two
 * inbox functions also check the right `services.operate` themselves.
 */
import { signedIn } from '../../store/calls'
import { linkInboxPage, markLinkRequestDone } from './inbox-page'
import { fetchLinkFile } from './link-files'
import { transferProofList, transferProofPage } from './transfer-proof-views'
import { acceptTransferProof, rejectTransferProof } from './transfer-proofs'

export const linkApi = signedIn({
  inbox: linkInboxPage,
  markDone: markLinkRequestDone,
  file: fetchLinkFile,
  proofs: transferProofList,
  proof: transferProofPage,
  acceptProof: acceptTransferProof,
  rejectProof: rejectTransferProof,
})
