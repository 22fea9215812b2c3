/*
 * Decides by the address what to pay for: a bill id in the path comes before a tenant in the
 * query, and with neither the list of payers shows. The keys make the form start afresh for
 * another bill or tenant, so no amount or pending payment carries over.
 */
import { useParams, useSearchParams } from 'react-router'
import { Page } from '../../../ui/Page'
import { PayBills } from './PayBills'
import { PayerList } from './PayerList'

/** For one bill, or for a tenant who is chosen first. */
export function Component() {
  const { id: invoiceId } = useParams()
  const customerId = useSearchParams()[0].get('penghuni')
  return (
    <Page title="Terima pembayaran" width={720}>
      {invoiceId ? (
        <PayBills key={invoiceId} payFor={{ invoiceId }} />
      ) : customerId ? (
        <PayBills key={customerId} payFor={{ customerId }} />
      ) : (
        <PayerList />
      )}
    </Page>
  )
}
