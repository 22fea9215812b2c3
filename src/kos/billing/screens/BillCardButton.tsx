import { useNavigate } from 'react-router'
import { InvoiceCard } from '../../../ui/InvoiceCard'
import type { BillCard } from '../bill-list'

/** A bill in any list of bills; a tap opens its page. */
export function BillCardButton({ card: { id, ...card } }: { card: BillCard }) {
  const navigate = useNavigate()
  return <InvoiceCard {...card} onClick={() => navigate(`/tagihan/${id}`)} />
}

/** About how high it is, for a `VirtualList`. */
export const billCardHeight = ({ warnings }: BillCard) => 92 + warnings.length * 24
