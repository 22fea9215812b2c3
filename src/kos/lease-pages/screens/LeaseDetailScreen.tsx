/*
 * Shows everything about one lease on a single page. The lease is loaded once by the id in the
 * address, and the sections receive either all of it or just the part they show. Only two of them
 * are decided on here: the card for a new lease hangs on the address, and the link card on whether
 * the lease came with links.
 */
import { Stack } from '@mui/material'
import { useParams, useSearchParams } from 'react-router'
import { useCore } from '../../../ui/core'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { BillsSection } from '../../billing/screens/BillsSection'
import { PayBillButton } from '../../billing/screens/PayBillButton'
import { ContractSection } from '../../contracts/screens/ContractSection'
import { GuestsSection } from '../../guests/screens/GuestsSection'
import { LeaseLinkCard } from '../../link/screens/LeaseLinkCard'
import { OldContractPhotos } from '../../old-contracts/screens/OldContractPhotos'
import type { LeasePage } from '../lease-page'
import { BookingActions } from './lease-page/BookingActions'
import { DepositSection } from './lease-page/DepositSection'
import { LeaseCreatedCard } from './lease-page/LeaseCreatedCard'
import { LeaseSummary } from './lease-page/LeaseSummary'
import { LeavingSection } from './lease-page/LeavingSection'
import { OccupantsSection } from './lease-page/OccupantsSection'
import { VehiclesSection } from './lease-page/VehiclesSection'

export function Component() {
  // Hooks have to run on every render, so a missing id becomes an empty string instead of an early
  // return.
  const { id = '' } = useParams()
  const lease = useCore((core) => core.leases.page, id)
  return (
    <Page title={lease.data ? `Kontrak ${lease.data.number}` : 'Kontrak'}>
      <Loaded from={lease}>{(loaded) => <Lease lease={loaded} />}</Loaded>
    </Page>
  )
}

/** Each section knows by itself whether it has anything to show. */
function Lease({ lease }: { lease: LeasePage }) {
  // Only the presence of the word counts, whatever its value. The card therefore comes back on a
  // reload for as long as the address keeps it.
  const [params] = useSearchParams()
  // The pay button sits among the bills but does not pick one itself: which bill can be paid was
  // settled when the lease was loaded.
  return (
    <Stack spacing={1.5}>
      {params.has('baru') && <LeaseCreatedCard lease={lease} />}
      <LeaseSummary lease={lease} />
      <BookingActions lease={lease} />
      <OccupantsSection lease={lease} />
      <VehiclesSection lease={lease} />
      <BillsSection
        bills={lease.bills}
        trailing={<PayBillButton billId={lease.payableBillId} testId="lease-pay" />}
      />
      <GuestsSection leaseId={lease.id} guests={lease.guests} />
      <DepositSection lease={lease} />
      <LeavingSection lease={lease} />
      <ContractSection leaseId={lease.id} contract={lease.contract} />
      {lease.links && <LeaseLinkCard leaseId={lease.id} links={lease.links} />}
      <OldContractPhotos leaseId={lease.id} photoIds={lease.oldContractPhotos} />
    </Stack>
  )
}
