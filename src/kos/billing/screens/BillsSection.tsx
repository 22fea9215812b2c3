import { Stack } from '@mui/material'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { InvoiceCard } from '../../../ui/InvoiceCard'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { invoiceCard } from '../invoice-review-item'

interface BillsSectionProps {
  bills: readonly ReturnType<typeof invoiceCard>[]
  /** Beside the title. */
  trailing?: ReactNode
}

/** The bills of a lease on its own page or that of its room. */
export function BillsSection({ bills, trailing }: BillsSectionProps) {
  const navigate = useNavigate()
  if (bills.length === 0) return null
  return (
    <section>
      <PaddedSectionTitle trailing={trailing}>Tagihan</PaddedSectionTitle>
      <Stack spacing={1}>
        {bills.map(({ id, ...bill }) => (
          <InvoiceCard key={id} {...bill} onClick={() => navigate(`/tagihan/${id}`)} />
        ))}
      </Stack>
    </section>
  )
}
