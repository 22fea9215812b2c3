import { Button } from '@mui/material'
import { Link } from 'react-router'

interface PayBillButtonProps {
  /** null: nothing is owed, or not for this person to take. */
  billId: string | null
  isLate: boolean
  testId: string
}

/** Beside the title of somebody's bills; what is late stands out. */
export const PayBillButton = ({ billId, isLate, testId }: PayBillButtonProps) =>
  billId && (
    <Button
      component={Link}
      to={`/tagihan/${billId}/bayar`}
      variant={isLate ? 'contained' : 'text'}
      data-testid={testId}
    >
      Terima bayar
    </Button>
  )
