/*
 * Lets signed-in callers make a contract's PDF and note its signature without passing a store.
 */
import { signedIn } from '../../store/calls'
import { recordContractAgreement } from './contract-agreement'
import { contractPdf } from './contract-document'

export const contractsApi = signedIn({
  pdf: contractPdf,
  recordAgreement: recordContractAgreement,
})
