import { signedIn } from '../../store/calls'
import { leaseContract, recordContractAgreement } from './contract-agreement'
import { contractPdf } from './contract-document'

export const contractsApi = signedIn({
  ofLease: leaseContract,
  pdf: contractPdf,
  recordAgreement: recordContractAgreement,
})
