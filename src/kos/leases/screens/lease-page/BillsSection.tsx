/*
 * Lists the bills of a lease as cards, each of which opens the page of that bill. Without bills it
 * shows nothing, not even the heading.
 */
import { Stack } from '@mui/material'
import { useNavigate } from 'react-router'
import { InvoiceCard } from '../../../../ui/InvoiceCard'
import { PaddedSectionTitle } from '../../../../ui/rows'
import type { LeasePage } from '../../lease-page'

export function BillsSection({ lease: { bills } }: { lease: LeasePage }) {
  const navigate = useNavigate()
  if (bills.length === 0) return null
  return (
    <section>
      <PaddedSectionTitle>Tagihan</PaddedSectionTitle>
      <Stack spacing={1}>
        {bills.map(({ id, ...bill }) => (
          <InvoiceCard key={id} {...bill} onClick={() => navigate(`/tagihan/${id}`)} />
        ))}
      </Stack>
    </section>
  )
}
